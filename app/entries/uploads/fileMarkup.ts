import type { AttachmentRecord } from '@api/entries/attachments.ts'
import { elementMarkup } from '../elementMarkup.ts'

const maxWidth = 500

/**
 * Whether the text already shows this file, so that the list of attachments can omit it. Links to web pages are always
 * listed.
 */
export function isInText({ fileName, mimeType, meta }: AttachmentRecord, text: string): boolean {
  if (mimeType === 'link/external') return false
  const addresses = [fileName, meta?.preview, meta?.mp4]
  return addresses.some(address => Boolean(address) && text.includes(address!))
}

/** Returns the HTML for a file in a text: a picture, or a link. The access tokens are added when the text is read. */
export function getHtmlOfAttachement({ role, fileName, title, meta = {} }: AttachmentRecord): string {
  const { width = 0, height, preview } = meta
  const address = `/${fileName}`
  switch (role) {
    case 'video':
      return elementMarkup('img', { class: 'video', src: `/${preview}`, width, height })
    case 'image':
      // Attributes that are 0 are left out, so smaller pictures keep their size.
      return elementMarkup('img', { src: address, alt: title, width: width > maxWidth ? maxWidth : 0 })
    default:
      return elementMarkup('a', { href: address, target: '_blank' }, title)
  }
}
