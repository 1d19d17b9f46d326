import { pinCheck } from '@/account/pin/pinCheck.ts'
import { events } from '@/core/events.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { router } from '@/core/pages/router.ts'
import { user } from '@/core/session/user.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { DialogButton } from '@/ui/dialogs/ConfirmModal.vue'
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

const nextUnsaved = (handledForms: Guarded[]) =>
  armed.findLast(guarded => !handledForms.includes(guarded) && guarded.isUnsaved())
const isHeld = () => !leaving && Boolean(nextUnsaved([]))

/** Asks whether to stay, to save a draft if the form has drafts, or to discard the input. */
function askWhetherToLeave(guarded: Guarded) {
  const hasDrafts = Boolean(guarded.saveDraft)
  const warning = lang.t('Do you really want to leave and discard your post?', 'home')
  const draftHint = lang.t('You can save your progress as a draft to continue later.', 'home')
  const texts: LeaveTexts = {
    headline: lang.t('Exit', 'home'),
    text: hasDrafts ? `${warning} ${draftHint}` : warning,
    stay: lang.t('Stay', 'home'),
    discard: lang.t('Discard', 'home'),
    ...guarded.texts?.(),
  }
  const buttons: DialogButton<'cancel' | 'draft' | 'delete'>[] = [{ id: 'cancel', text: texts.stay }]
  if (hasDrafts) buttons.push({ id: 'draft', text: lang.t('Save draft', 'home'), kind: 'primary' })
  buttons.push({ id: 'delete', text: texts.discard, kind: 'danger' })
  return confirmModal.ask({ headline: texts.headline, text: texts.text, buttons })
}

/**
 * A push notification can open another page while the app is locked. Wait until the user has unlocked it, so that
 * nobody else can discard their input.
 */
const whenUnlocked = () =>
  pinCheck.isLocked.value && new Promise<void>(resolve => watch(pinCheck.isLocked, () => resolve(), { once: true }))

/**
 * Asks about one form, and saves or discards its input. Returns whether the user may leave. `agreed` is called as soon
 * as the user has agreed, before that.
 */
async function mayLeaveOne(guarded: Guarded, agreed?: () => void): Promise<boolean> {
  await whenUnlocked()
  const answer = await askWhetherToLeave(guarded)
  if (answer !== 'draft' && answer !== 'delete') return false
  agreed?.()
  try {
    const result = answer === 'draft' ? await guarded.saveDraft?.() : await guarded.discard?.()
    return result !== false
  } catch (failure) {
    void errorHandler.errorMessage(failure)
    return false
  }
}

/**
 * Asks about all unsaved input, except in the forms in `stays`, and returns whether the user agrees to leave. Pages call
 * this only for exits that aren't a navigation: a dialog's own "Cancel", or showing another entry in place of this one.
 */
async function mayLeave(stays: Guarded[] = [], agreed?: () => void): Promise<boolean> {
  if (isAsking) return false
  isAsking = true
  try {
    const handledForms = [...stays]
    // Search again after each form, since saving one may close or change others.
    let form = nextUnsaved(handledForms)
    while (form) {
      if (!(await mayLeaveOne(form, agreed))) return false
      handledForms.push(form)
      form = nextUnsaved(handledForms)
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
  const unsavedDialogs = openDialogs.filter(({ lasts, isUnsaved }) => !lasts && isUnsaved?.())
  if (!unsavedDialogs.length) return true
  if (isAsking) return false
  isAsking = true
  try {
    // Begin with the dialog on top.
    for (const dialog of unsavedDialogs.reverse()) {
      const mayClose = await mayLeaveOne({ isUnsaved: () => true, discard: () => dialog.dismiss() })
      if (!mayClose) return false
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
      // False means that this form has nothing to ask, so "back" continues.
      if (leaving || !guarded.isUnsaved()) return false
      void goBackIfAllowed(dialog)
    })
    function release() {
      removeBackHandler()
      const index = armed.indexOf(guarded)
      if (index >= 0) armed.splice(index, 1)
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
