import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import { defineAsyncComponent } from 'vue'

const LikerModal = defineAsyncComponent(() => import('./LikerModal.vue'))

/** The people who like an entry. */
export const likerModal = {
  open: (likers: Id[]): DialogHandle<never> => openDialog(LikerModal, { likers }),
}
