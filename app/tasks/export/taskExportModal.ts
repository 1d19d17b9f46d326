import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { TmToolRecord } from '@api/directory.ts'

const ExportModalCtrl = lazyComponent(() => import('./ExportModalCtrl.vue'))

/** The entries of a list as a table for the usual programs. */
export const taskExportModal = {
  open: (type: string, tool?: TmToolRecord) => openDialog<void>(ExportModalCtrl, { type, tool }),
}
