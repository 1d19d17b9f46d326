import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { Asset, AssetMeasurement, MeasurementAnswer } from '@api/assets.ts'

const MeasurementModal = lazyComponent(() => import('./MeasurementModal.vue'))

export const measurementModal = {
  open: (asset: Asset, reading?: AssetMeasurement) =>
    openDialog<MeasurementAnswer>(MeasurementModal, { asset, reading }).result.catch(() => undefined),
}
