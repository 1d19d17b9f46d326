import { router } from '@/core/pages/router.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/confirmModal.ts'
import { answerQueue } from './answerQueue.ts'
import { deviceLog } from './deviceLog.ts'

/** A last answer is on its way for a moment; nobody is asked about that one. */
const patience = 2000

async function mayLogOut(): Promise<boolean> {
  await Promise.race([answerQueue.retrySending(), new Promise(done => setTimeout(done, patience))])
  if (!deviceLog.value.waiting.length) return true
  return confirmModal.ask({
    headline: lang.t('Answers are not sent yet', 'checklist'),
    text: deviceLog.isKept.value
      ? lang.t(
          'Some of your answers to checklists have not reached the hotel. They stay on this device, and are sent when you sign in here again.',
          'checklist',
        )
      : lang.t(
          'Some of your answers to checklists have not reached the hotel, and this device has no room to keep them. They will be lost.',
          'checklist',
        ),
    yes: lang.t('Logout', 'mobileApp'),
    danger: !deviceLog.isKept.value,
  })
}

/** Nobody logs out without knowing that some of her answers still wait for a connection. */
export const askBeforeLogout = () => router.beforeEach(to => to.path !== '/logout' || mayLogOut())
