import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { SmartTag } from '@api/assets.ts'
import type { Id } from '@api/common.ts'

const AssetSmartTagCtrl = lazyComponent(() => import('./assetSmartTagCtrl.vue'))

/** An asset's tags, to be printed and hung up. */
export const smartTagModal = {
  open: (quorlID: Id, tags: SmartTag[]) => openDialog<void>(AssetSmartTagCtrl, { quorlID, tags }),
}
