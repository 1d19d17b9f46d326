import { openDialog } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import { defineAsyncComponent } from 'vue'

const ChangePinCtrl = defineAsyncComponent(() => import('./ChangePinCtrl.vue'))

/** Its `result` settles when the new PIN is saved. */
export const changePinModal = (userID: Id) => openDialog<void>(ChangePinCtrl, { userID })
