import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'

const HandbookCategoryCtrl = lazyComponent(() => import('./HandbookCategoryCtrl.vue'))

/** Where administrators arrange the categories of the handbook, and who may do what in them. */
export const categoriesModal = {
  open: (first?: Id): DialogHandle<void> => openDialog(HandbookCategoryCtrl, { first }),
}
