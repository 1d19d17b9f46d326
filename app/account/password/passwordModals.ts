import { openDialog } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import { defineAsyncComponent } from 'vue'

const ChangePasswordCtrl = defineAsyncComponent(() => import('./ChangePasswordCtrl.vue'))
const ResetPasswordCtrl = defineAsyncComponent(() => import('./ResetPasswordCtrl.vue'))

/** For whoever knows the old password. */
export const changePasswordModal = (userID: Id) => openDialog<void>(ChangePasswordCtrl, { userID })

/** For an administrator, who says why; `quorlID` is where she acts. */
export const resetPasswordModal = (userID: Id, quorlID: Id) => openDialog<void>(ResetPasswordCtrl, { userID, quorlID })
