import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'

export interface Reader {
  ID: Id
  /** Unix seconds; nothing, or 0, when the person has not read it. */
  readTime?: number | string
  /** Where it isn't told when. */
  hasDone?: boolean
}

/** For what people do besides reading. */
export interface ReminderWords {
  headline: string
  /** Above those who haven't yet, and above those who have. */
  missing: string
  done: string
  /** In place of the first when nobody is missing. */
  complete: string
}

const ReminderModal = lazyComponent(() => import('./ReminderModal.vue'))

/**
 * Who has read an entry, and who shall be reminded of it. `remind` sends the reminder; the dialog closes once that
 * has worked. Without it the dialog only tells.
 */
export const reminderModal = {
  open: (readers: Reader[], remind?: (people: Id[]) => Promise<unknown>, words?: ReminderWords): DialogHandle<void> =>
    openDialog(ReminderModal, { readers, remind, words }),
}
