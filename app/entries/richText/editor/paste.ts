import { isStoredFile, storedAddress } from '@/core/links/files.ts'
import { DOMSerializer } from 'prosemirror-model'
import type { DirectEditorProps } from 'prosemirror-view'
import { readMarkup, sanitizeHtml } from '../sanitize.ts'
import { cleanPaste } from './cleanPaste.ts'
import { fitsIntoText, isPicture } from './pictures.ts'
import { schema } from './schema.ts'

interface PasteHooks {
  /** Whether the text may have pictures. */
  takesPictures(): boolean
  /** Takes a picture over, and gives back what its place is to be marked with. */
  take(picture: File): string
  /** Whether this text has the file itself. */
  isHere(address: string): boolean
  /** Takes over a file that lies with another entry. */
  copy(address: string, name: string): Promise<boolean>
  insert(pictures: File[]): void
  /** Some pictures could not be read, or may not be here. */
  leftOut(): void
}

function fileOf(address: string): File | undefined {
  const [, type, data] = /^data:(image\/[\w.+-]+);base64,(.*)$/s.exec(address) ?? []
  if (!type || !data) return undefined
  try {
    // Web pages may write it as part of an address.
    return new File([Uint8Array.from(atob(decodeURIComponent(data)), sign => sign.charCodeAt(0))], '', { type })
  } catch {
    return undefined
  }
}

/** What is copied takes the keys of its files along, so that they can come into another text. */
export function copying(opened: (address: string) => string): DOMSerializer {
  const { nodes, marks } = DOMSerializer.fromSchema(schema)
  const serializer = new DOMSerializer(nodes, marks)
  serializer.serializeFragment = (...given) => {
    const copied = DOMSerializer.prototype.serializeFragment.apply(serializer, given)
    for (const name of ['src', 'href']) {
      for (const one of copied.querySelectorAll(`[${name}]`)) one.setAttribute(name, opened(one.getAttribute(name)!))
    }
    return copied
  }
  return serializer
}

/** What is pasted or dropped comes into the text clean, and its pictures go where pictures are kept. */
export function pasting({ takesPictures, take, isHere, copy, insert, leftOut }: PasteHooks) {
  let beside: File[] = []

  /**
   * Others can open the files of an entry from its own text only. Those of this one stay, and those of others come along:
   * pictures in their places, and of a link its words.
   */
  function takeStored(body: HTMLElement) {
    for (const one of body.querySelectorAll<HTMLElement>('img[src], a[href]')) {
      const name = one.matches('img') ? 'src' : 'href'
      const address = one.getAttribute(name)!
      if (!isStoredFile(address)) continue
      if (isHere(address)) one.setAttribute(name, storedAddress(address))
      else {
        const title = one.getAttribute('alt') || one.textContent.trim()
        if (takesPictures()) void copy(address, title).then(isThere => isThere || leftOut())
        if (name === 'href') one.replaceWith(...one.childNodes)
        else if (!takesPictures()) one.removeAttribute(name)
      }
    }
  }

  /** Pictures of the web stay where they are; what nobody else could open is taken over or left out. */
  function takePictures(body: HTMLElement) {
    const files = beside.filter(isPicture)
    const pictures = body.querySelectorAll('img')
    // "Copy image" brings the picture itself, and where it is from.
    const isAlone = files.length === 1 && pictures.length === 1 && takesPictures() && !body.textContent.trim()
    if (!isAlone) takeStored(body)
    for (const picture of pictures) {
      const address = picture.getAttribute('src') ?? ''
      if (!isAlone && /^(https?:|\/)/i.test(address)) continue
      const file = takesPictures() ? (fileOf(address) ?? files.shift()) : undefined
      if (!file) {
        picture.remove()
        leftOut()
        continue
      }
      picture.dataset.pending = take(file)
      picture.removeAttribute('src')
    }
  }

  /** Pictures and videos go into the text. With other files among them, all are for whoever surrounds the field. */
  function takeFiles(event: Event, files: File[]): boolean {
    if (!files.length || !files.every(fitsIntoText) || !takesPictures()) return false
    event.preventDefault()
    event.stopPropagation()
    insert(files)
    return true
  }

  return {
    transformPastedHTML(markup: string): string {
      const isOurs = markup.includes('data-pm-slice')
      const body = isOurs ? readMarkup(markup) : cleanPaste(markup)
      takePictures(body)
      return sanitizeHtml(body.innerHTML)
    },
    events: {
      paste(_view, event) {
        beside = [...(event.clipboardData?.files ?? [])]
        return !event.clipboardData?.types.includes('text/html') && takeFiles(event, beside)
      },
      drop: (_view, event) => takeFiles(event, [...(event.dataTransfer?.files ?? [])]),
    } satisfies DirectEditorProps['handleDOMEvents'],
  }
}
