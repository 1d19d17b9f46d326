import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import { defineAsyncComponent } from 'vue'

const LikerModal = defineAsyncComponent(() => import('./LikerModal.vue'))

/** The people who like an entry, or who have chosen what `headline` says. */
export const likerModal = {
  open: (likers: Id[], headline?: string): DialogHandle<never> => openDialog(LikerModal, { likers, headline }),
}
