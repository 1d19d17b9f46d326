import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'

const ChangePasswordCtrl = lazyComponent(() => import('./ChangePasswordCtrl.vue'))
const ResetPasswordCtrl = lazyComponent(() => import('./ResetPasswordCtrl.vue'))

/** For whoever knows the old password. */
export const changePasswordModal = (userID: Id) => openDialog<void>(ChangePasswordCtrl, { userID })

/** For an administrator, who says why; `quorlID` is where she acts. */
export const resetPasswordModal = (userID: Id, quorlID: Id) => openDialog<void>(ResetPasswordCtrl, { userID, quorlID })
