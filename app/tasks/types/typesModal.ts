import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import type { TypeTree } from './typeTrees.ts'

const TypesModal = lazyComponent(() => import('./TypesModal.vue'))

/** Where administrators arrange the types of one kind of entry. */
export const typesModal = {
  /** `info` is asked while the dialog is drawn, since texts and rights may arrive later. */
  open: (info: () => TypeTree, first?: Id) => openDialog<void>(TypesModal, { info, first }),
}
