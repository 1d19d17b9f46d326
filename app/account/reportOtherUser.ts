import type { AppEvent, AppEvents } from '@/core/events.ts'
import { cleanUpSession, user } from '@/core/session/user.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'

let isReported = false

/**
 * Another user has signed in in another tab. Two users can't share a browser, so this page says who it was, and
 * reloads.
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
  // This page can't save anything any more.
  await cleanUpSession()
  window.location.reload()
}
