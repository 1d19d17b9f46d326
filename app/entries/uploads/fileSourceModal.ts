import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import { defineAsyncComponent } from 'vue'
import type { UploadApi } from './uploads.ts'

const FileSourceModal = defineAsyncComponent(() => import('./FileSourceModal.vue'))

/** Asks where a file comes from, and uploads it. Its result settles when the file is on its way, or nothing was chosen. */
export const fileSourceModal = {
  open: (uploadApi: UploadApi): DialogHandle<'fileSelected'> => openDialog(FileSourceModal, { uploadApi }),
}
