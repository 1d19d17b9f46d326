import { memorized, type MemorizableRecord } from '@/core/notifications/memorized.ts'
import { lang } from '@/i18n/lang.ts'
import { mdiEyeOffOutline, mdiEyeOutline, mdiTagTextOutline } from '@mdi/js'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { memorizeModal, toggleMemorized } from './memorizeModal.ts'

/** Menu items to add an entry to the user's reminders and bookmarks, or to remove it. */
export function memorizeItems(type: string, record: MemorizableRecord): MoreItem[] {
  const isOnList = memorized.isMemorized(type, record)
  return [
    {
      text: isOnList ? lang.t('Remove from memorized', 'tasks') : lang.t('Memorize for later', 'tasks'),
      icon: isOnList ? mdiEyeOffOutline : mdiEyeOutline,
      run: () => toggleMemorized(type, record),
    },
    ...(isOnList
      ? [
          {
            text: lang.t('Memorize options', 'tasks'),
            icon: mdiTagTextOutline,
            run: () => memorizeModal(type, record),
          },
        ]
      : []),
    ...(memorized.isMemorized(type, record, 'favList')
      ? [
          {
            text: lang.t('Bookmark options', 'tasks'),
            icon: mdiTagTextOutline,
            run: () => memorizeModal(type, record, 'favList'),
          },
        ]
      : []),
  ]
}
