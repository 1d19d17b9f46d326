import { getFileLink, getFileValidationParams } from '@/core/links/files.ts'
import { slideshowModal } from '@/ui/slideshow/slideshowModal.ts'
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import { videoPlayerModal } from '../richText/videoPlayerModal.ts'

export const isMedia = ({ role }: Pick<AttachmentRecord, 'role'>) => role === 'image' || role === 'video'

/** Shows a picture in the slideshow with the others, or plays a video. Returns false if the file is neither. */
export function openMedia(file: AttachmentRecord, all: AttachmentRecord[]): boolean {
  const { mp4 } = file.meta ?? {}
  if (file.role === 'image') {
    const files = all.filter(one => one.role === 'image')
    const pictures = files.map(one => ({ fileName: getFileLink(one), title: one.title, meta: one.meta }))
    slideshowModal.open(pictures, pictures[files.indexOf(file)])
    return true
  }
  if (file.role !== 'video' || !mp4) return false
  videoPlayerModal.open(`${mp4}?${getFileValidationParams(file, mp4)}`)
  return true
}
