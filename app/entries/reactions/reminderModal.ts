import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import { defineAsyncComponent } from 'vue'

export interface Reader {
  ID: Id
  /** Unix seconds; nothing, or 0, when the person has not read it. */
  readTime?: number | string
}

const ReminderModal = defineAsyncComponent(() => import('./ReminderModal.vue'))

/**
 * Who has read an entry, and who shall be reminded of it. `remind` sends the reminder; the dialog closes once that
 * has worked.
 */
export const reminderModal = {
  open: (readers: Reader[], remind: (people: Id[]) => Promise<unknown>): DialogHandle<void> =>
    openDialog(ReminderModal, { readers, remind }),
}
