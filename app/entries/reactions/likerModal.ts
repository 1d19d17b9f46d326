import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'

const LikerModal = lazyComponent(() => import('./LikerModal.vue'))

/** The people who like an entry, or who have chosen what `headline` says. */
export const likerModal = {
  open: (likers: Id[], headline?: string): DialogHandle<never> => openDialog(LikerModal, { likers, headline }),
}
