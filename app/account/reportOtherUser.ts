import type { AppEvent, AppEvents } from '@/core/events.ts'
import { cleanUpSession, user } from '@/core/session/user.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'

let isReported = false

/**
 * Tells the user that somebody else has signed in in another tab, and reloads the page, because two users can't share a
 * browser.
 */
export async function reportOtherUser({ data }: AppEvent<AppEvents['userChanged']>) {
  if (isReported) return
  isReported = true
  const names = { '%user1': data.other.name, '%user2': user.get()?.name ?? '' }
  await confirmModal.showMessage({
    headline: lang.t('User change', 'user'),
    text: lang.t(
      '%user1 logged in while this page from %user2 was still opened. We disabled this page, because it is not possible to have two different users in the same browser.',
      'user',
      names,
    ),
    bold: Object.values(names),
  })
  // End the session here, since this page can't save anything any more.
  await cleanUpSession()
  window.location.reload()
}
