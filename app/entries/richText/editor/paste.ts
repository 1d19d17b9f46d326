import type { DirectEditorProps } from 'prosemirror-view'
import { readMarkup, sanitizeHtml } from '../sanitize.ts'
import { cleanPaste } from './cleanPaste.ts'
import { fitsIntoText, isPicture } from './pictures.ts'

interface PasteHooks {
  /** Whether the text may have pictures. */
  takesPictures(): boolean
  /** Takes a picture over, and gives back what its place is to be marked with. */
  take(picture: File): string
  insert(pictures: File[]): void
  /** Some pictures could not be read, or may not be here. */
  leftOut(): void
}

function fileOf(address: string): File | undefined {
  const [, type, data] = /^data:(image\/[\w.+-]+);base64,(.*)$/s.exec(address) ?? []
  if (!type || !data) return undefined
  return new File([Uint8Array.from(atob(data), sign => sign.charCodeAt(0))], '', { type })
}

/** What is pasted or dropped comes into the text clean, and its pictures go where pictures are kept. */
export function pasting({ takesPictures, take, insert, leftOut }: PasteHooks) {
  let beside: File[] = []

  /** Pictures of the web stay where they are; what nobody else could open is taken over or left out. */
  function takePictures(body: HTMLElement) {
    const files = beside.filter(isPicture)
    for (const picture of body.querySelectorAll('img')) {
      const address = picture.getAttribute('src') ?? ''
      if (/^(https?:|\/)/i.test(address)) continue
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
