import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'

const AssetTypesModal = lazyComponent(() => import('./AssetTypeCtrl.vue'))

/** Where managers arrange the types of assets. */
export const assetTypesModal = { open: () => openDialog<void>(AssetTypesModal) }
