import { lazyComponent } from '@/core/lazy.ts'
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import { mdiCounter, mdiTableArrowDown } from '@mdi/js'

const AssetDataExportCtrl = lazyComponent(() => import('./AssetDataExportCtrl.vue'))
const AssetMeasurementsExportCtrl = lazyComponent(() => import('./AssetMeasurementsExportCtrl.vue'))

/** What a list of assets shows, as files. `query` gives what was sent for it. */
export const assetExportMenu = (query: () => object): MoreItem[] => [
  {
    text: lang.t('Export assets', 'asset'),
    icon: mdiTableArrowDown,
    run: () => openDialog<void>(AssetDataExportCtrl, { filters: query() }),
  },
  {
    text: lang.t('Export readings', 'asset'),
    icon: mdiCounter,
    run: () => openDialog<void>(AssetMeasurementsExportCtrl, { filters: query() }),
  },
]
