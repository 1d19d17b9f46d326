import { pinCheck } from '@/account/pin/pinCheck.ts'
import { events } from '@/core/events.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { router } from '@/core/pages/router.ts'
import { user } from '@/core/session/user.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { dismissDialogsOfLeftPage, openDialogs, ownDialog, type OpenDialog } from '@/ui/dialogs/dialogs.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import { getCurrentScope, hasInjectionContext, inject, onScopeDispose, watch } from 'vue'
import { isNavigationFailure, NavigationFailureType, type RouteLocationNormalized } from 'vue-router'

export interface LeaveTexts {
  headline: string
  text: string
  stay: string
  discard: string
}

export interface Guarded {
  isUnsaved: () => boolean
  /** A function, since the language may change. Missing texts have defaults. */
  texts?: () => Partial<LeaveTexts>
  /**
   * Adds a "Save draft" button. The user leaves after the draft is saved, and stays if this throws or returns `false`.
   */
  saveDraft?: () => unknown
  /** Called when the user chooses to discard their input. */
  discard?: () => unknown
}

/** Forms whose input is protected, in the order of opening. The user is asked about the last one first. */
const armed: Guarded[] = []
/** The dialog that contains the form, if any. Closing a dialog only asks about unsaved input in its own forms. */
const dialogs = new WeakMap<Guarded, OpenDialog>()
const dialogHere = () => (hasInjectionContext() ? inject(ownDialog, undefined) : undefined)
const guardedOutside = (dialog?: OpenDialog) => armed.filter(one => dialogs.get(one) !== dialog)
let isAsking = false
/** Set once the user has agreed to leave: the pending navigation, or `true` while going back. */
let leaving: RouteLocationNormalized | boolean = false

const nextUnsaved = (answered: Guarded[]) => armed.findLast(one => !answered.includes(one) && one.isUnsaved())
const isHeld = () => !leaving && Boolean(nextUnsaved([]))

function question(guarded: Guarded) {
  const words: LeaveTexts = {
    headline: lang.t('Exit', 'home'),
    text: [
      lang.t('Do you really want to leave and discard your post?', 'home'),
      guarded.saveDraft ? lang.t('You can save your progress as a draft to continue later.', 'home') : '',
    ].join(' '),
    stay: lang.t('Stay', 'home'),
    discard: lang.t('Discard', 'home'),
    ...guarded.texts?.(),
  }
  return confirmModal.ask({
    headline: words.headline,
    text: words.text,
    buttons: [
      { id: 'cancel', text: words.stay },
      ...(guarded.saveDraft
        ? [{ id: 'draft' as const, text: lang.t('Save draft', 'home'), kind: 'primary' as const }]
        : []),
      { id: 'delete', text: words.discard, kind: 'danger' },
    ],
  })
}

/**
 * A push notification can open another page while the app is locked. Wait until the user has unlocked it, so that
 * nobody else can discard their input.
 */
const whenUnlocked = () =>
  pinCheck.isLocked.value && new Promise<void>(done => watch(pinCheck.isLocked, () => done(), { once: true }))

async function mayLeaveOne(guarded: Guarded, agreed?: () => void): Promise<boolean> {
  await whenUnlocked()
  const answer = await question(guarded)
  if (answer !== 'draft' && answer !== 'delete') return false
  agreed?.()
  try {
    return (await (answer === 'draft' ? guarded.saveDraft?.() : guarded.discard?.())) !== false
  } catch (failure) {
    void errorHandler.errorMessage(failure)
    return false
  }
}

/**
 * Asks about all unsaved input, and returns whether the user agrees to leave. Pages call this only for exits that
 * aren't a navigation: a dialog's own "Cancel", or showing another entry in place of this one.
 */
async function mayLeave(stays: Guarded[] = [], agreed?: () => void): Promise<boolean> {
  if (isAsking) return false
  isAsking = true
  try {
    const answered = [...stays]
    for (let one = nextUnsaved(answered); one; one = nextUnsaved(answered)) {
      if (!(await mayLeaveOne(one, agreed))) return false
      answered.push(one)
    }
    return true
  } finally {
    isAsking = false
  }
}

async function goBackIfAllowed(dialog?: OpenDialog) {
  if (!(await mayLeave(guardedOutside(dialog)))) return
  leaving = true
  // If there is no previous page, no navigation follows that would reset `leaving`.
  if (!appHistory.goBack()) leaving = false
}

/** Leaving the page also closes its dialogs, so ask about their input, too. */
async function mayLeaveDialogs(): Promise<boolean> {
  const typed = openDialogs.filter(({ lasts, isUnsaved }) => !lasts && isUnsaved?.())
  if (!typed.length) return true
  if (isAsking) return false
  isAsking = true
  try {
    for (const dialog of typed.reverse()) {
      if (!(await mayLeaveOne({ isUnsaved: () => true, discard: () => dialog.dismiss() }))) return false
    }
    return true
  } finally {
    isAsking = false
  }
}

// Handles all navigations except for going back, which `arm()` handles before anything changes.
router.beforeEach(async (to, from) => {
  // Let the user log out if another required step covers this question, since it can't be answered then. Nothing is
  // lost: forms and comments are stored on this device.
  if (isAsking && to.path === '/logout' && user.requiredStep()) return true
  const isOther = to.path !== from.path
  if (isOther && !(await mayLeaveDialogs())) return false
  if (!isHeld()) return true
  // Open dialogs, such as a template selection, are closed first: saving the draft waits for them.
  const agreed = await mayLeave([], isOther ? dismissDialogsOfLeftPage : undefined)
  if (agreed) leaving = to
  return agreed
})
router.afterEach((to, _from, failure) => {
  if (leaving !== true && leaving !== to) return
  // The user pressed "back" while the question was open, which cancelled the navigation that they have now agreed to.
  // So repeat it.
  leaving = leaving === to && isNavigationFailure(failure, NavigationFailureType.cancelled)
  if (leaving) void router.push(to)
})
// If the next page fails to load, the user is still on this one.
router.onError(() => void (leaving = false))
window.addEventListener('beforeunload', event => {
  if (isHeld()) event.preventDefault()
})
const isAnyUnsaved = () => armed.some(one => one.isUnsaved())
events.on('renewing', event => isAnyUnsaved() && event.preventDefault())
// Keep the login screen away while the user has unsaved input. Allow it while the leave question is open, since saving
// the draft may need it.
events.on('interrupting', event => !isAsking && isAnyUnsaved() && event.preventDefault())
// After the session has ended, don't ask any more: the user can't stay on the page.
events.on('logoutProcess', () => void (armed.length = 0))

/**
 * Asks before unsaved input is lost: by a link, by "back", by another filter in the address, or by closing the tab.
 * Several forms can be armed; each is released with its component.
 */
export const leaveGuard = {
  arm(guarded: Guarded): () => void {
    armed.push(guarded)
    const dialog = dialogHere()
    if (dialog) dialogs.set(guarded, dialog)
    const removeBackHandler = appHistory.onBack(() => {
      if (leaving || !guarded.isUnsaved()) return false
      void goBackIfAllowed(dialog)
    })
    const release = () => {
      removeBackHandler()
      const at = armed.indexOf(guarded)
      if (at >= 0) armed.splice(at, 1)
    }
    if (getCurrentScope()) onScopeDispose(release)
    return release
  },
  /**
   * Asks before unsaved input is lost, and returns whether the user agrees to leave. With `only`, asks about this form
   * alone.
   */
  mayLeave: (only?: Guarded) => mayLeave(only && armed.filter(one => one !== only)),
  /** Like `mayLeave()`, but only for the forms in the dialog that calls this. */
  within() {
    const dialog = dialogHere()
    return () => mayLeave(guardedOutside(dialog))
  },
}
