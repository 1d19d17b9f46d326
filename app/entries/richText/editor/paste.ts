import { isStoredFile, storedAddress } from '@/core/links/files.ts'
import { DOMSerializer } from 'prosemirror-model'
import type { DirectEditorProps } from 'prosemirror-view'
import { readMarkup, sanitizeHtml } from '../sanitize.ts'
import { cleanPaste } from './cleanPaste.ts'
import { fitsIntoText, isPicture } from './pictures.ts'
import { schema } from './schema.ts'

interface PasteHooks {
  /** Whether the text may contain pictures. */
  takesPictures(): boolean
  /** Starts uploading a picture. Returns the marker for its position in the text. */
  startUpload(picture: File): string
  /** Whether the file already belongs to the text that is being edited. */
  isOwnFile(address: string): boolean
  /** Copies a file from another entry. Returns whether that succeeded. */
  copy(address: string, name: string): Promise<boolean>
  insert(pictures: File[]): void
  /** Called if some pictures could not be pasted. */
  skipped(): void
}

/** Returns the picture in a data URL. Undefined for other addresses. */
function parseDataUrl(address: string): File | undefined {
  const [, type, data] = /^data:(image\/[\w.+-]+);base64,(.*)$/s.exec(address) ?? []
  if (!type || !data) return undefined
  try {
    // Some web pages encode the data as in a URL.
    const content = atob(decodeURIComponent(data))
    const bytes = Uint8Array.from(content, character => character.charCodeAt(0))
    return new File([bytes], '', { type })
  } catch {
    return undefined
  }
}

/**
 * Serializes copied text so that its file URLs include their access tokens. The files can then be pasted into another
 * text.
 */
export function createCopySerializer(opened: (address: string) => string): DOMSerializer {
  const { nodes, marks } = DOMSerializer.fromSchema(schema)
  const serializer = new DOMSerializer(nodes, marks)
  serializer.serializeFragment = (...parameters) => {
    const copied = DOMSerializer.prototype.serializeFragment.apply(serializer, parameters)
    for (const name of ['src', 'href']) {
      for (const element of copied.querySelectorAll(`[${name}]`)) {
        element.setAttribute(name, opened(element.getAttribute(name)!))
      }
    }
    return copied
  }
  return serializer
}

/** Cleans pasted and dropped content, and uploads its pictures. */
export function createPasteHandlers({ takesPictures, startUpload, isOwnFile, copy, insert, skipped }: PasteHooks) {
  let clipboardFiles: File[] = []

  /**
   * Files can only be opened from the text of their own entry. So pictures from other entries are copied, and links to
   * their files are replaced by their text.
   */
  function adoptStoredFiles(body: HTMLElement) {
    for (const element of body.querySelectorAll<HTMLElement>('img[src], a[href]')) {
      const isLink = element.matches('a')
      const attribute = isLink ? 'href' : 'src'
      const address = element.getAttribute(attribute)!
      if (!isStoredFile(address)) continue
      if (isOwnFile(address)) {
        element.setAttribute(attribute, storedAddress(address))
        continue
      }
      if (takesPictures()) void copyOrSkip(address, element.getAttribute('alt') || element.textContent.trim())
      if (isLink) element.replaceWith(...element.childNodes)
      else if (!takesPictures()) element.removeAttribute('src')
    }
  }
  async function copyOrSkip(address: string, title: string) {
    const isCopied = await copy(address, title)
    if (!isCopied) skipped()
  }

  /**
   * Processes the pictures in pasted HTML. Pictures from the web stay linked. Pictures that other users couldn't open
   * are uploaded, or left out.
   */
  function adoptPictures(body: HTMLElement) {
    const pictureFiles = clipboardFiles.filter(isPicture)
    const pictures = body.querySelectorAll('img')
    // "Copy image" puts the picture itself into the clipboard, and HTML with its address.
    const hasOnlyPicture = pictures.length === 1 && !body.textContent.trim()
    const isCopiedImage = hasOnlyPicture && pictureFiles.length === 1 && takesPictures()
    if (!isCopiedImage) adoptStoredFiles(body)
    for (const picture of pictures) {
      const address = picture.getAttribute('src') ?? ''
      const staysLinked = !isCopiedImage && /^(https?:|\/)/i.test(address)
      if (staysLinked) continue
      const file = takesPictures() ? (parseDataUrl(address) ?? pictureFiles.shift()) : undefined
      if (!file) {
        picture.remove()
        skipped()
        continue
      }
      picture.dataset.pending = startUpload(file)
      picture.removeAttribute('src')
    }
  }

  /**
   * Inserts pictures and videos into the text. If there are any other files, all are left to the surrounding form as
   * attachments.
   */
  function insertFiles(event: Event, files: File[]): boolean {
    if (!files.length || !files.every(fitsIntoText) || !takesPictures()) return false
    event.preventDefault()
    event.stopPropagation()
    insert(files)
    return true
  }

  return {
    transformPastedHTML(markup: string): string {
      const isFromEditor = markup.includes('data-pm-slice')
      const body = isFromEditor ? readMarkup(markup) : cleanPaste(markup)
      adoptPictures(body)
      return sanitizeHtml(body.innerHTML)
    },
    events: {
      paste(_view, event) {
        clipboardFiles = [...(event.clipboardData?.files ?? [])]
        // `transformPastedHTML()` handles the files of formatted text.
        const isFormatted = event.clipboardData?.types.includes('text/html')
        return !isFormatted && insertFiles(event, clipboardFiles)
      },
      drop: (_view, event) => insertFiles(event, [...(event.dataTransfer?.files ?? [])]),
    } satisfies DirectEditorProps['handleDOMEvents'],
  }
}
