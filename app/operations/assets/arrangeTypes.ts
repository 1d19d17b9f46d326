import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { Id } from '@api/common.ts'

/** For those who administrate machines: where their types are made. */
export const arrangeTypes = (shown?: Id) => ({
  text: lang.t('Manage asset types', 'asset'),
  run: () => openDialog(() => import('./AssetTypeCtrl.vue'), { shown }),
})
