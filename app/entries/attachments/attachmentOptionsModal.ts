import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { AttachmentRecord } from '@api/attachments.ts'
import type { UploadApi } from '../uploads/uploads.ts'

export type AttachmentTask = 'download' | 'rename' | 'delete'

export interface AttachmentOptions {
  list: AttachmentRecord[]
  todo: AttachmentTask
  /** The form's session: what is deleted leaves the entry when the form is saved. */
  uploadApi?: UploadApi
  renamed?: (file: AttachmentRecord, title: string) => void
}

const AttachmentOptionsModal = lazyComponent(() => import('./AttachmentOptionsModal.vue'))

/** What can be done with several files: fetch them as one archive, give them new names, take them off. */
export const attachmentOptionsModal = {
  open: (options: AttachmentOptions): DialogHandle<void> => openDialog(AttachmentOptionsModal, { options }),
}
