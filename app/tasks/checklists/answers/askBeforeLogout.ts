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

async function confirmLogout(): Promise<boolean> {
  await Promise.race([sendAll(), new Promise(done => setTimeout(done, sendTimeoutMs))])
  const isUnsent = localDrafts.all.some(({ isToSend, sent }) => isToSend || sent)
  if (!answerStore.value.waiting.length && !pendingChanges.pending.length && !isUnsent && !unstoredCount.value)
    return true
  const hasSpace = [answerStore, pendingChanges, localDrafts].every(store => store.isStored.value)
  const isKept = hasSpace && !unstoredCount.value
  return confirmModal.ask({
    headline: lang.t('Not everything has been sent yet', 'checklist'),
    text: isKept
      ? lang.t(
          'Some of your work has not been sent yet. It stays on this device until you sign in here again.',
          'checklist',
        )
      : hasSpace
        ? lang.t('Some of your work has not been sent yet. If you log out now, it will be lost.', 'checklist')
        : lang.t(
            'Some of your work has not been sent yet, and this device has no space to keep it. It will be lost.',
            'checklist',
          ),
    yes: lang.t('Logout', 'mobileApp'),
    danger: !isKept,
  })
}

/** The open confirmation, so that a second tap on "Log out" doesn't open another one. */
let openQuestion: Promise<boolean> | undefined

/** Asks for confirmation before a logout if something hasn't been sent yet. */
export const askBeforeLogout = () =>
  router.beforeEach(
    to => to.path !== '/logout' || (openQuestion ??= confirmLogout().finally(() => (openQuestion = undefined))),
  )
