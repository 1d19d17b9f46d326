import { memorized, type MemorizableRecord } from '@/core/notifications/memorized.ts'
import { lang } from '@/i18n/lang.ts'
import type { WatchListType } from '@api/entries/activities.ts'
import { mdiEyeOffOutline, mdiEyeOutline, mdiTagTextOutline } from '@mdi/js'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { memorizeModal, toggleMemorized } from './memorizeModal.ts'

/** Menu items to add an entry to the user's reminders and bookmarks, or to remove it. */
export function memorizeItems(type: string, record: MemorizableRecord): MoreItem[] {
  const items: MoreItem[] = []
  const toggle = () => toggleMemorized(type, record)
  if (memorized.isMemorized(type, record)) {
    items.push({ text: lang.t('Remove from memorized', 'tasks'), icon: mdiEyeOffOutline, run: toggle })
    const openOptions = () => memorizeModal(type, record)
    items.push({ text: lang.t('Memorize options', 'tasks'), icon: mdiTagTextOutline, run: openOptions })
  } else {
    items.push({ text: lang.t('Memorize for later', 'tasks'), icon: mdiEyeOutline, run: toggle })
  }
  if (memorized.isMemorized(type, record, 'favList')) {
    const openOptions = () => memorizeModal(type, record, 'favList')
    items.push({ text: lang.t('Bookmark options', 'tasks'), icon: mdiTagTextOutline, run: openOptions })
  }
  return items
}

/** Explains how to fill the user's empty list of reminders or bookmarks. */
export const emptyListText = (listType: WatchListType): string =>
  listType === 'favList'
    ? lang.t('Nothing here yet. Open an entry, and tap the bookmark.', 'home')
    : lang.t('Nothing here yet. Open an entry, and choose “Memorize for later” in its menu.', 'home')
