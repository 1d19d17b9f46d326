import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'

const InactiveListModal = lazyComponent(() => import('./InactiveListModal.vue'))

/** The articles of a category that the wiki no longer has. */
export const inactiveListImportModal = {
  open: (options: { quorlID: Id; category: Id }): DialogHandle<void> => openDialog(InactiveListModal, options),
}
