import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { AttachmentRecord, PicturePercentages } from '@api/attachments.ts'

export interface CropRequest {
  image: AttachmentRecord
  /** Width to height of the frame; a free one without it. */
  ratio?: number
  shape?: 'circle'
}

const CropImageModal = lazyComponent(() => import('./CropImageModal.vue'))

/** Lets a part of a picture be chosen, as fractions of its height and width. */
export const cropImageModal = {
  open: (request: CropRequest): DialogHandle<PicturePercentages> => openDialog(CropImageModal, { request }),
}
