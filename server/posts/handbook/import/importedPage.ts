import { Parser } from 'htmlparser2'
import { decode } from '../../../core/documents/charsets.ts'
import { isTooDeep } from '../../../entries/richText.ts'

export interface ImportedPage {
  title: string
  /** HTML that isn't sanitized yet. */
  text: string
}

/** Decodes an HTML file with the charset that it names, unless that is UTF-8 or unknown. */
export function decodePage(file: Buffer): string {
  const head = file.toString('latin1', 0, 4096)
  const charset = /<meta[^>]*?charset\s*=\s*["']?([\w-]+)/i.exec(head)?.[1]
  const isUtf = !charset || /^utf/i.test(charset)
  try {
    return decode(file, isUtf ? undefined : charset)
  } catch {
    return decode(file)
  }
}

/** Returns the text and the title of a page. If it has no title, its first headline or the name of the file is used. */
export function readPage(html: string, fileName: string): ImportedPage {
  // Don't parse a page with too many nested elements. `cleanHtml()` will reject it.
  if (isTooDeep(html)) return { title: '', text: html }

  // The text of the first `<title>` and the first `<h1>`.
  const titles: Record<string, string> = {}
  let currentTitle = ''
  // Positions in the markup.
  let headEnd = 0
  let bodyStart: number | undefined
  let bodyEnd: number | undefined
  const parser = new Parser({
    onopentag(name) {
      if (name === 'body') bodyStart ??= parser.endIndex + 1
      const isTitle = name === 'title' || name === 'h1'
      if (!isTitle || name in titles) return
      titles[name] = ''
      currentTitle = name
    },
    ontext(text) {
      if (currentTitle) titles[currentTitle] += text
    },
    onclosetag(name, isImplied) {
      if (name === currentTitle) currentTitle = ''
      // The page doesn't contain this tag.
      if (isImplied) return
      if (name === 'head') headEnd ||= parser.endIndex + 1
      if (name === 'body') bodyEnd ??= parser.startIndex
    },
  })
  parser.end(html)

  const titleCandidates = [titles.title, titles.h1, fileName.replace(/\.\w+$/, '')]
  const title = titleCandidates.map(text => text?.replace(/\s+/g, ' ').trim()).find(Boolean) ?? ''
  return { title: title.slice(0, 250), text: html.slice(bodyStart ?? headEnd, bodyEnd) }
}

const decodeAttribute = (attribute: string) => attribute.replaceAll('&amp;', '&')
const encodeAttribute = (address: string) => address.replaceAll('&', '&amp;').replaceAll('"', '%22')

/**
 * Resolves the links of sanitized markup, so that they lead to the original site. Links within the page stay, but the
 * app's own addresses (`#!`) are resolved, too.
 */
export const withWholeLinks = (html: string, base: string): string =>
  html.replace(/(<a[^>]*? href=")([^"]*)"/g, (tag, tagStart: string, link: string) => {
    const isWithinPage = /^#(?!!)/.test(link)
    const address = decodeAttribute(link)
    if (isWithinPage || !URL.canParse(address, base)) return tag
    return `${tagStart}${encodeAttribute(new URL(address, base).href)}"`
  })

const picture = /<img[^>]*? src="([^"]*)"[^>]*>/g

/** Returns the addresses of the pictures in sanitized markup, except for embedded ones. */
export function picturesOf(html: string, base: string): string[] {
  const addresses = new Set<string>()
  for (const [, attribute = ''] of html.matchAll(picture)) {
    const source = decodeAttribute(attribute)
    const isEmbedded = source.startsWith('data:')
    if (source && !isEmbedded && URL.canParse(source, base)) addresses.add(new URL(source, base).href)
  }
  return [...addresses]
}

/**
 * Inserts the addresses of the stored pictures into an imported page. Pictures that couldn't be stored become links to
 * the original.
 */
export const withPictures = (html: string, base: string, stored: Map<string, string>): string =>
  html.replace(picture, (tag, attribute: string) => {
    const source = decodeAttribute(attribute)
    const isEmbedded = source.startsWith('data:')
    if (isEmbedded || !URL.canParse(source, base)) return tag
    const { href, pathname } = new URL(source, base)
    const storedPath = stored.get(href)
    if (storedPath) return tag.replace(`src="${attribute}"`, `src="${storedPath}"`)
    const fileName = pathname.split('/').at(-1)
    const linkText = encodeAttribute(fileName || href).replaceAll('<', '&lt;')
    return `<a href="${encodeAttribute(href)}">${linkText}</a>`
  })
