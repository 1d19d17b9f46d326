import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { UploadApi } from './uploads.ts'

const FileSourceModal = lazyComponent(() => import('./FileSourceModal.vue'))

/** Asks where a file comes from, and uploads it. Its result settles when the file is on its way, or nothing was chosen. */
export const fileSourceModal = {
  open: (uploadApi: UploadApi): DialogHandle<'fileSelected'> => openDialog(FileSourceModal, { uploadApi }),
}
