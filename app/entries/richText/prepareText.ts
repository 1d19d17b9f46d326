import { readableTextColor } from '@/core/colors.ts'
import { serverAddress } from '@/core/requests/ajax.ts'
import { addBaseUrl, fileToken, withFileAccess, removeBaseUrl } from '@/core/links/files.ts'
import { linkAddresses } from './linkAddresses.ts'
import type { AttachmentRecord } from '@api/entries/attachments.ts'

export interface TextContext {
  /** The files of the entry or comment that the text belongs to. */
  files: AttachmentRecord[]
  /** Whether pictures from unencrypted pages are loaded through the server. */
  proxiesPictures: boolean
  /** Screen reader labels of pictures and videos. */
  words: { picture: string; video: string }
}

const generatedPaths = ['fitImage.php', '/placeholder.php', '/proxy.php']

/** Requests a picture in its displayed size, so that phones don't load the full resolution. */
export function fittedAddress(image: Element, open = (address: string) => address): string {
  const address = addBaseUrl(open(image.getAttribute('src') ?? ''))
  const path = removeBaseUrl(address)
  const isStored = path.startsWith('/') && !generatedPaths.some(name => path.includes(name))
  if (!isStored) return address

  const pixelsOf = (side: 'width' | 'height') =>
    Math.round(Number(image.getAttribute(side)) * (window.devicePixelRatio || 1)) || undefined
  const width = pixelsOf('width')
  const height = pixelsOf('height')
  if (!width && !height) return address
  const resizer = serverAddress('components/default/ressourceServer/fitImage.php', { width, height, stretch: 1 })
  return `${resizer}&file=${path.replace('?', '&')}`
}

/** Sets the size of a picture, so that loading it doesn't move the text below. */
function reserveSpace(image: Element, address: string, files: AttachmentRecord[]) {
  const file = files.find(({ fileName }) => fileName && address.includes(fileName))
  const { width, height } = file?.meta ?? {}
  const isSizeKnown = image.hasAttribute('height')
  if (!width || !height || isSizeKnown) return
  const shownWidth = Number(image.getAttribute('width')) || width
  image.setAttribute('width', String(shownWidth))
  image.setAttribute('height', String(Math.round((shownWidth * height) / width)))
}

function wrap(element: Element, name: string, attributes: Record<string, string>) {
  const wrapper = element.ownerDocument.createElement(name)
  for (const [key, value] of Object.entries(attributes)) wrapper.setAttribute(key, value)
  element.replaceWith(wrapper)
  wrapper.append(element)
}

/** Prepares an `<img>` element, which may also stand for a video, a live table or an embedded page. */
function prepareImage(image: Element, context: TextContext) {
  const address = image.getAttribute('src') ?? ''
  image.setAttribute('loading', 'lazy')
  if (image.matches('.video')) return linkToVideo(image, address, context)

  const [, youtubeID] = /\/\/(?:img\.youtube|i\.ytimg)\.com\/vi\/([\w-]+)\/0\.jpg/.exec(address) ?? []
  if (youtubeID && !image.closest('a')) {
    const href = `https://www.youtube.com/watch?v=${youtubeID}`
    return wrap(image, 'a', { class: 'video-page', href, 'aria-label': context.words.video })
  }
  const isPlaceholder = image.matches('.datatable') || address.includes('/placeholder.php')
  if (!isPlaceholder) preparePicture(image, address, context)
}

/** Links the preview of an uploaded video to the video itself, which has the same name. */
function linkToVideo(preview: Element, address: string, { words }: TextContext) {
  const fullAddress = addBaseUrl(address)
  preview.setAttribute('src', fullAddress)
  const href = fullAddress.replace(/\.jpe?g(?=\?|$)/i, '.mp4')
  wrap(preview, 'a', { class: 'video-tile', href, 'aria-label': words.video })
}

/** Makes a picture open in the slideshow, and requests it in its displayed size. */
function preparePicture(picture: Element, address: string, { files, words, proxiesPictures }: TextContext) {
  if (proxiesPictures && address.startsWith('http://')) {
    picture.setAttribute('src', serverAddress(`proxy.php?SI=${fileToken()}&q=${encodeURI(address)}`))
  }
  const opensSlideshow = !picture.closest('a') && !address.includes('emoticons/')
  if (opensSlideshow) {
    picture.setAttribute('data-slide', addBaseUrl(picture.getAttribute('src') ?? ''))
    picture.setAttribute('role', 'button')
    picture.setAttribute('tabindex', '0')
    picture.setAttribute('aria-label', picture.getAttribute('alt') || words.picture)
  }
  picture.setAttribute('src', fittedAddress(picture))
  reserveSpace(picture, address, files)
}

/** Prepares stored HTML for reading. `body` belongs to an inert document, which loads and runs nothing. */
export function prepareText(body: HTMLElement, context: TextContext) {
  for (const name of ['src', 'href']) {
    for (const element of body.querySelectorAll(`[${name}]`)) {
      element.setAttribute(name, withFileAccess(element.getAttribute(name) ?? '', context.files))
    }
  }
  for (const group of body.querySelectorAll<HTMLElement>('a.group[style]')) {
    const { backgroundColor } = group.style
    if (backgroundColor) group.style.color = readableTextColor(backgroundColor)
  }
  for (const image of body.querySelectorAll('img[src]')) prepareImage(image, context)
  for (const table of body.querySelectorAll('table')) wrap(table, 'div', { class: 'table-scroll' })
  linkAddresses(body)
}
