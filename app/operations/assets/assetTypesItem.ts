import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { Id } from '@api/common.ts'

/** Menu item that opens the asset types. Only for users who may manage them. */
export const assetTypesItem = (shown?: Id) => ({
  text: lang.t('Manage asset types', 'asset'),
  run: () => openDialog(() => import('./AssetTypeCtrl.vue'), { shown }),
})
