import { router } from '@/core/pages/router.ts'
import { unkept, untilAllKept } from '@/core/requests/untilAnswered.ts'
import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { formCopies } from '@/entries/drafts/formCopies.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { answerQueue } from './answerQueue.ts'
import { deviceLog } from './deviceLog.ts'

/** A last answer is on its way for a moment; nobody is asked about that one. */
const patience = 2000

/** Settles when all that can leave has left. */
export const sendAll = () =>
  // What waits for a photo follows it.
  Promise.all([answerQueue.retrySending().then(waitingChanges.send), waitingChanges.send(), untilAllKept()])

async function mayLogOut(): Promise<boolean> {
  await Promise.race([sendAll(), new Promise(done => setTimeout(done, patience))])
  const isUnsent = formCopies.all.some(({ isToSend, sent }) => isToSend || sent)
  if (!deviceLog.value.waiting.length && !waitingChanges.waiting.length && !isUnsent && !unkept.value) return true
  const hasRoom = [deviceLog, waitingChanges, formCopies].every(one => one.isKept.value)
  const isKept = hasRoom && !unkept.value
  return confirmModal.ask({
    headline: lang.t('Not everything has been sent yet', 'checklist'),
    text: isKept
      ? lang.t(
          'Some of your work has not been sent yet. It stays on this device until you sign in here again.',
          'checklist',
        )
      : hasRoom
        ? lang.t('Some of your work has not been sent yet. If you log out now, it will be lost.', 'checklist')
        : lang.t(
            'Some of your work has not been sent yet, and this device has no space to keep it. It will be lost.',
            'checklist',
          ),
    yes: lang.t('Logout', 'mobileApp'),
    danger: !isKept,
  })
}

/** Whoever taps again before the question is there is asked once. */
let asking: Promise<boolean> | undefined

/** Nobody logs out without knowing that something of hers still waits for a connection. */
export const askBeforeLogout = () =>
  router.beforeEach(to => to.path !== '/logout' || (asking ??= mayLogOut().finally(() => (asking = undefined))))
