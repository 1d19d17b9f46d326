import { getFileLink, getFileValidationParams } from '@/core/links/files.ts'
import { slideshowModal } from '@/ui/slideshow/slideshowModal.ts'
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import { videoPlayerModal } from '../richText/videoPlayerModal.ts'

export const isMedia = ({ role }: Pick<AttachmentRecord, 'role'>) => role === 'image' || role === 'video'

/** Shows a picture in the slideshow with the others, or plays a video. Returns false if the file is neither. */
export function openMedia(file: AttachmentRecord, all: AttachmentRecord[]): boolean {
  if (file.role === 'image') {
    const imageFiles = all.filter(({ role }) => role === 'image')
    const pictures = imageFiles.map(image => ({ fileName: getFileLink(image), title: image.title, meta: image.meta }))
    slideshowModal.open(pictures, pictures[imageFiles.indexOf(file)])
    return true
  }
  // Missing for videos that browsers can't play.
  const mp4 = file.meta?.mp4
  if (file.role !== 'video' || !mp4) return false
  videoPlayerModal.open(`${mp4}?${getFileValidationParams(file, mp4)}`)
  return true
}
