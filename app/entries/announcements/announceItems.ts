/*
 * Builds the menu item that opens the announcement dialog for an entry. Choosing it asks the
 * server for the current state first, so the dialog starts with the existing announcement, if
 * there is one.
 */
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { mdiBullhornOutline } from '@mdi/js'
import { announcements, type Announceable } from './announcements.ts'

async function announceItem(entry: Announceable) {
  const { isAnnounced, isActive, editVersion } = await announcements.isAnnounced(entry)
  // Without an announcement the second request is skipped, and `previous` stays undefined.
  const previous = isAnnounced ? await announcements.load(entry) : undefined
  openDialog(() => import('./AnnounceModal.vue'), { entry, previous, isActive, editVersion })
}

/** The menu item that announces an entry, for users who may do so. */
export function announceItems(entry: Announceable): MoreItem[] {
  if (!announcements.canAnnounce(entry)) return []
  // Catches failures of both requests, after which no dialog opens.
  const run = () => announceItem(entry).catch(errorHandler.errorMessage)
  return [{ text: lang.t('Show on home page', 'home'), icon: mdiBullhornOutline, run }]
}
