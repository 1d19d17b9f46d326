import type { AttachmentRecord } from '@api/entries/attachments.ts'
import { elementMarkup } from '../elementMarkup.ts'

const maxWidth = 500

/**
 * Whether the text already shows this file, so that the list of attachments can omit it. Links to web pages are always
 * listed.
 */
export const isInText = ({ fileName, mimeType, meta }: AttachmentRecord, text: string) =>
  mimeType !== 'link/external' && [fileName, meta?.preview, meta?.mp4].some(path => path && text.includes(path))

/** Returns the HTML for a file in a text: a picture, or a link. The access tokens are added when the text is read. */
export function getHtmlOfAttachement({ role, fileName, title, meta = {} }: AttachmentRecord): string {
  const { width = 0, height, preview } = meta
  const address = `/${fileName}`
  if (role === 'video') return elementMarkup('img', { class: 'video', src: `/${preview}`, width, height })
  if (role === 'image')
    return elementMarkup('img', { src: address, alt: title, width: width > maxWidth ? maxWidth : 0 })
  return elementMarkup('a', { href: address, target: '_blank' }, title)
}
