import { events } from '@/core/events.ts'
import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'

const AssetImportModal = lazyComponent(() => import('./AssetImportModal.vue'))

/** Takes over the assets of a table. */
export const assetImportModal = {
  open: (options: { quorlID: Id }): DialogHandle<{ assetsChanged: true }> => openDialog(AssetImportModal, options),
}

export async function importAssets(quorlID: Id) {
  const done = await assetImportModal.open({ quorlID }).result.catch(() => undefined)
  if (done) events.emit('resumeApp', { forced: true })
}
