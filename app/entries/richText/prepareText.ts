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
  const pixels = (side: 'width' | 'height') =>
    Math.round(Number(image.getAttribute(side)) * (window.devicePixelRatio || 1)) || undefined
  const size = { width: pixels('width'), height: pixels('height') }
  const isStored = path.startsWith('/') && !generatedPaths.some(name => path.includes(name))
  if (!isStored || !(size.width || size.height)) return address
  const fit = serverAddress('components/default/ressourceServer/fitImage.php', { ...size, stretch: 1 })
  return `${fit}&file=${path.replace('?', '&')}`
}

/** Sets the size of a picture, so that loading it doesn't move the text below. */
function reserveSpace(image: Element, address: string, files: AttachmentRecord[]) {
  const { width, height } = files.find(({ fileName }) => fileName && address.includes(fileName))?.meta ?? {}
  if (!width || !height || image.hasAttribute('height')) return
  const shownWidth = Number(image.getAttribute('width')) || width
  image.setAttribute('width', String(shownWidth))
  image.setAttribute('height', String(Math.round((shownWidth * height) / width)))
}

function wrap(element: Element, name: string, attributes: Record<string, string>) {
  const around = element.ownerDocument.createElement(name)
  for (const [key, value] of Object.entries(attributes)) around.setAttribute(key, value)
  element.replaceWith(around)
  around.append(element)
}

function prepareImage(image: Element, { files, words, proxiesPictures }: TextContext) {
  const address = image.getAttribute('src') ?? ''
  const isPlaceholder = image.matches('.datatable') || address.includes('/placeholder.php')
  image.setAttribute('loading', 'lazy')

  const [, youtube] = /\/\/(?:img\.youtube|i\.ytimg)\.com\/vi\/([\w-]+)\/0\.jpg/.exec(address) ?? []
  if (image.matches('.video')) {
    const full = addBaseUrl(address)
    image.setAttribute('src', full)
    wrap(image, 'a', { class: 'video-tile', href: full.replace(/\.jpe?g(?=\?|$)/i, '.mp4'), 'aria-label': words.video })
  } else if (youtube && !image.closest('a')) {
    wrap(image, 'a', {
      class: 'video-page',
      href: `https://www.youtube.com/watch?v=${youtube}`,
      'aria-label': words.video,
    })
  } else if (!isPlaceholder) {
    if (proxiesPictures && address.startsWith('http://')) {
      image.setAttribute('src', serverAddress(`proxy.php?SI=${fileToken()}&q=${encodeURI(address)}`))
    }
    if (!image.closest('a') && !address.includes('emoticons/')) {
      image.setAttribute('data-slide', addBaseUrl(image.getAttribute('src') ?? ''))
      image.setAttribute('role', 'button')
      image.setAttribute('tabindex', '0')
      image.setAttribute('aria-label', image.getAttribute('alt') || words.picture)
    }
    image.setAttribute('src', fittedAddress(image))
    reserveSpace(image, address, files)
  }
}

/** Prepares stored HTML for reading. `body` belongs to an inert document, which loads and runs nothing. */
export function prepareText(body: HTMLElement, surroundings: TextContext) {
  for (const name of ['src', 'href']) {
    for (const element of body.querySelectorAll(`[${name}]`)) {
      element.setAttribute(name, withFileAccess(element.getAttribute(name) ?? '', surroundings.files))
    }
  }
  for (const group of body.querySelectorAll<HTMLElement>('a.group[style]')) {
    const { backgroundColor } = group.style
    if (backgroundColor) group.style.color = readableTextColor(backgroundColor)
  }
  for (const image of body.querySelectorAll('img[src]')) prepareImage(image, surroundings)
  for (const table of body.querySelectorAll('table')) wrap(table, 'div', { class: 'table-scroll' })
  linkAddresses(body)
}
