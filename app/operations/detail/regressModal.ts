import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { WorkDetails } from '@api/works/records.ts'

const RegressModal = lazyComponent(() => import('./RegressModal.vue'))

/** Sends a work back to whoever did it, with the reason. Closes once that is done. */
export const regressModal = {
  open: (work: Pick<WorkDetails, 'ID' | 'quorlID'>): DialogHandle<void> => openDialog(RegressModal, { work }),
}
