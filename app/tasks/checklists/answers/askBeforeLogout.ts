import { router } from '@/core/pages/router.ts'
import { unstoredCount, untilChangesAreStored } from '@/core/requests/retryUntilAnswered.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { localDrafts } from '@/entries/drafts/localDrafts.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { answerQueue } from './answerQueue.ts'
import { answerStore } from './answerStore.ts'

/** The last answer may still be on its way: wait a moment before asking the user. */
const sendTimeoutMs = 2000

/** Sends all pending answers and changes. Resolves when everything that can be sent now has been sent. */
export const sendAll = () =>
  // Sends pending changes a second time after the photos of checklist answers, since some changes wait for a photo.
  Promise.all([answerQueue.retrySending().then(pendingChanges.send), pendingChanges.send(), untilChangesAreStored()])

/** Sends all input that is still on the device. If some remains, asks whether to log out nevertheless. */
async function confirmLogout(): Promise<boolean> {
  await Promise.race([sendAll(), new Promise(done => setTimeout(done, sendTimeoutMs))])
  const hasUnsentForms = localDrafts.all.some(({ isToSend, sent }) => isToSend || sent)
  const hasUnsentWork =
    answerStore.value.waiting.length > 0 ||
    pendingChanges.pending.length > 0 ||
    hasUnsentForms ||
    unstoredCount.value > 0
  if (!hasUnsentWork) return true

  const hasSpace = [answerStore, pendingChanges, localDrafts].every(store => store.isStored.value)
  const isKept = hasSpace && !unstoredCount.value
  return confirmModal.ask({
    headline: lang.t('Not everything has been sent yet', 'checklist'),
    text: consequenceText(isKept, hasSpace),
    yes: lang.t('Logout', 'mobileApp'),
    danger: !isKept,
  })
}

/** Tells the user what happens to unsent work after a logout. */
function consequenceText(isKept: boolean, hasSpace: boolean): string {
  if (isKept) {
    return lang.t(
      'Some of your work has not been sent yet. It stays on this device until you sign in here again.',
      'checklist',
    )
  }
  if (hasSpace) {
    return lang.t('Some of your work has not been sent yet. If you log out now, it will be lost.', 'checklist')
  }
  return lang.t(
    'Some of your work has not been sent yet, and this device has no space to keep it. It will be lost.',
    'checklist',
  )
}

/** The open confirmation, so that a second tap on "Log out" doesn't open another one. */
let openQuestion: Promise<boolean> | undefined

/** Asks for confirmation before a logout if something hasn't been sent yet. */
export const askBeforeLogout = () =>
  router.beforeEach(to => {
    if (to.path !== '/logout') return true
    openQuestion ??= confirmLogout().finally(() => (openQuestion = undefined))
    return openQuestion
  })
