import { memorized, type MemorizableRecord } from '@/core/notifications/memorized.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { WatchListType } from '@api/entries/activities.ts'

/** Opens the dialog to edit the tags, notes and reminder of a saved entry. */
export async function memorizeModal(type: string, record: MemorizableRecord, listType: WatchListType = 'watchList') {
  const item = memorized.getSingle(type, record, listType)
  if (!item) return
  const dialog = openDialog(() => import('./MemorizeModal.vue'), { type, record, item, listType })
  await dialog.result.catch(() => undefined)
}

/**
 * Saves an entry for later, or removes it from the user's list. After saving, opens the dialog for tags and notes, if
 * the user has chosen so.
 */
export async function toggleMemorized(type: string, record: MemorizableRecord, listType: WatchListType = 'watchList') {
  try {
    if (memorized.isMemorized(type, record, listType)) {
      await memorized.remove(type, record, listType)
      return
    }
    await memorized.add(type, record, listType)
    if (memorized.getShowOptions(listType)) await memorizeModal(type, record, listType)
  } catch (failure) {
    void errorHandler.errorMessage(failure)
  }
}
