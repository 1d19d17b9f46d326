import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { Asset } from '@api/assets.ts'
import type { Id } from '@api/common.ts'

const SelectAssetModal = lazyComponent(() => import('./SelectAssetModal.vue'))

/** Lets somebody choose one of the machines of a quorl that have a meter; null when she went back. */
export const selectAssetModal = {
  open: ({ quorlID }: { quorlID: Id }) => openDialog<{ asset: Asset | null }>(SelectAssetModal, { quorlID }),
}
