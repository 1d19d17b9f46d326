import { pinCheck } from '@/account/pin/pinCheck.ts'
import { events } from '@/core/events.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { router } from '@/core/pages/router.ts'
import { user } from '@/core/session/user.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { dismissLeft, openDialogs, ownDialog, type OpenDialog } from '@/ui/dialogs/dialogs.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import { getCurrentScope, hasInjectionContext, inject, onScopeDispose, watch } from 'vue'
import { isNavigationFailure, NavigationFailureType, type RouteLocationNormalized } from 'vue-router'

export interface LeaveWords {
  headline: string
  text: string
  stay: string
  discard: string
}

export interface Guarded {
  /** Whether something would be lost now. */
  isUnsaved: () => boolean
  /** Asked for with every question, so that they follow the language. What is left out has the general words. */
  words?: () => Partial<LeaveWords>
  /** Offered as "Save draft". One leaves only after it is done; when it fails, one is told and stays, as with `false`. */
  saveDraft?: () => unknown
  /** The person gave up what she had entered. */
  discard?: () => unknown
}

/** The latest last: what was opened on top is asked about first. */
const armed: Guarded[] = []
/** In which dialog each is: whoever closes it leaves nothing else. */
const dialogs = new WeakMap<Guarded, OpenDialog>()
const dialogHere = () => (hasInjectionContext() ? inject(ownDialog, undefined) : undefined)
const outside = (dialog?: OpenDialog) => armed.filter(one => dialogs.get(one) !== dialog)
let asking = false
/** The person agreed to leave: the step that she wanted, or "back", is under way. */
let leaving: RouteLocationNormalized | boolean = false

const next = (answered: Guarded[]) => armed.findLast(one => !answered.includes(one) && one.isUnsaved())
const isHeld = () => !leaving && Boolean(next([]))

function question(guarded: Guarded) {
  const words: LeaveWords = {
    headline: lang.t('Exit', 'home'),
    text: [
      lang.t('Do you really want to leave and discard your post?', 'home'),
      guarded.saveDraft ? lang.t('You can save your progress as a draft to continue later.', 'home') : '',
    ].join(' '),
    stay: lang.t('Stay', 'home'),
    discard: lang.t('Discard', 'home'),
    ...guarded.words?.(),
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

/** A message can be tapped while the app is locked: only whoever has opened it may give up what was entered. */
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
 * Asks about whatever is unsaved. Screens need it only for ways out that are no step of the app's history: a dialog's
 * own "Cancel", or another entry that takes the place of the shown one.
 */
async function mayLeave(stays: Guarded[] = [], agreed?: () => void): Promise<boolean> {
  if (asking) return false
  asking = true
  try {
    const answered = [...stays]
    for (let one = next(answered); one; one = next(answered)) {
      if (!(await mayLeaveOne(one, agreed))) return false
      answered.push(one)
    }
    return true
  } finally {
    asking = false
  }
}

async function goBackIfAllowed(dialog?: OpenDialog) {
  if (!(await mayLeave(outside(dialog)))) return
  leaving = true
  // Without a navigation nothing else would end it.
  if (!appHistory.goBack()) leaving = false
}

/** What somebody typed in dialogs goes with the page below them. */
async function mayLeaveDialogs(): Promise<boolean> {
  const typed = openDialogs.filter(({ lasts, isUnsaved }) => !lasts && isUnsaved?.())
  if (!typed.length) return true
  if (asking) return false
  asking = true
  try {
    for (const dialog of typed.reverse()) {
      if (!(await mayLeaveOne({ isUnsaved: () => true, discard: () => dialog.dismiss() }))) return false
    }
    return true
  } finally {
    asking = false
  }
}

// Steps back are asked about by way of the history, before they change anything; all others reach the router's guard.
router.beforeEach(async (to, from) => {
  // Below a required step no question can be answered and no draft saved. Forms and comments are kept on this device.
  if (asking && to.path === '/logout' && user.requiredStep()) return true
  const isOther = to.path !== from.path
  if (isOther && !(await mayLeaveDialogs())) return false
  if (!isHeld()) return true
  // A draft waits for what is being done with the form, such as a template that is still open.
  const agreed = await mayLeave([], isOther ? dismissLeft : undefined)
  if (agreed) leaving = to
  return agreed
})
router.afterEach((to, _from, failure) => {
  if (leaving !== true && leaving !== to) return
  // Somebody pressed "back" while she was asked, which ended the step that she has now agreed to.
  leaving = leaving === to && isNavigationFailure(failure, NavigationFailureType.cancelled)
  if (leaving) void router.push(to)
})
// The screen didn't arrive, and she is still here.
router.onError(() => void (leaving = false))
window.addEventListener('beforeunload', event => {
  if (isHeld()) event.preventDefault()
})
const isAnyUnsaved = () => armed.some(one => one.isUnsaved())
events.on('renewing', event => isAnyUnsaved() && event.preventDefault())
// Whoever is on her way out types nothing, and her draft may wait for the step.
events.on('interrupting', event => !asking && isAnyUnsaved() && event.preventDefault())
// A session that ended can't be stayed in.
events.on('logoutProcess', () => void (armed.length = 0))

/**
 * Nobody leaves unsaved input without being asked: not by a link, by "back", by another filter of the list beside it,
 * nor by closing the page. Several may be armed; each ends with its component.
 */
export const leaveGuard = {
  arm(guarded: Guarded): () => void {
    armed.push(guarded)
    const dialog = dialogHere()
    if (dialog) dialogs.set(guarded, dialog)
    const letGo = appHistory.takesBack(() => {
      if (leaving || !guarded.isUnsaved()) return false
      void goBackIfAllowed(dialog)
    })
    const release = () => {
      letGo()
      const at = armed.indexOf(guarded)
      if (at >= 0) armed.splice(at, 1)
    }
    if (getCurrentScope()) onScopeDispose(release)
    return release
  },
  /** Where only one of them is given up, the others stay as they are. */
  mayLeave: (only?: Guarded) => mayLeave(only && armed.filter(one => one !== only)),
  /** The same for the dialog in which this is called: the form below it stays as it is. */
  within() {
    const dialog = dialogHere()
    return () => mayLeave(outside(dialog))
  },
}
