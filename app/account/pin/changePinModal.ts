import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'

const ChangePinCtrl = lazyComponent(() => import('./ChangePinCtrl.vue'))

/** Its `result` settles when the new PIN is saved. */
export const changePinModal = (userID: Id) => openDialog<void>(ChangePinCtrl, { userID })
