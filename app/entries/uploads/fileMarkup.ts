import type { AttachmentRecord } from '@api/entries/attachments.ts'
import { elementMarkup } from '../elementMarkup.ts'

const widest = 500

/** Whoever reads the text sees the file there, and need not see it among the others. Of a page it holds the address only. */
export const isInText = ({ fileName, mimeType, meta }: AttachmentRecord, text: string) =>
  mimeType !== 'link/external' && [fileName, meta?.preview, meta?.mp4].some(path => path && text.includes(path))

/** A file as it stands in a text: shown there, or a link to it. What opens it is put in for whoever reads the text. */
export function getHtmlOfAttachement({ role, fileName, title, meta = {} }: AttachmentRecord): string {
  const { width = 0, height, preview } = meta
  const address = `/${fileName}`
  if (role === 'video') return elementMarkup('img', { class: 'video', src: `/${preview}`, width, height })
  if (role === 'image') return elementMarkup('img', { src: address, alt: title, width: width > widest ? widest : 0 })
  return elementMarkup('a', { href: address, target: '_blank' }, title)
}
