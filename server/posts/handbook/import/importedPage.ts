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
  try {
    return decode(file, charset && !/^utf/i.test(charset) ? charset : undefined)
  } catch {
    return decode(file)
  }
}

/** Returns the text and the title of a page. If it has no title, its first headline or the name of the file is used. */
export function readPage(html: string, fileName: string): ImportedPage {
  // Don't parse a page with too many nested elements. `cleanHtml()` will reject it.
  if (isTooDeep(html)) return { title: '', text: html }
  const titles: Record<string, string> = {}
  let open = ''
  let headEnd = 0
  let bodyStart: number | undefined
  let bodyEnd: number | undefined
  const parser = new Parser({
    onopentag(name) {
      if (name === 'body') bodyStart ??= parser.endIndex + 1
      if ((name === 'title' || name === 'h1') && !(name in titles)) titles[(open = name)] = ''
    },
    ontext(text) {
      if (open) titles[open] += text
    },
    onclosetag(name, isImplied) {
      if (name === open) open = ''
      if (isImplied) return
      if (name === 'head') headEnd ||= parser.endIndex + 1
      if (name === 'body') bodyEnd ??= parser.startIndex
    },
  })
  parser.end(html)
  const named = [titles.title, titles.h1, fileName.replace(/\.\w+$/, '')].map(text => text?.replace(/\s+/g, ' ').trim())
  return { title: (named.find(Boolean) ?? '').slice(0, 250), text: html.slice(bodyStart ?? headEnd, bodyEnd) }
}

const decoded = (attribute: string) => attribute.replaceAll('&amp;', '&')
const encoded = (address: string) => address.replaceAll('&', '&amp;').replaceAll('"', '%22')

/**
 * Resolves the links of sanitized markup, so that they lead to the original site. Links within the page stay, but the
 * app's own addresses (`#!`) are resolved, too.
 */
export const withWholeLinks = (html: string, base: string): string =>
  html.replace(/(<a[^>]*? href=")([^"]*)"/g, (all, before: string, link: string) =>
    /^#(?!!)/.test(link) || !URL.canParse(decoded(link), base)
      ? all
      : `${before}${encoded(new URL(decoded(link), base).href)}"`,
  )

const picture = /<img[^>]*? src="([^"]*)"[^>]*>/g

/** Returns the addresses of the pictures in sanitized markup, except for embedded ones. */
export const picturesOf = (html: string, base: string): string[] => [
  ...new Set(
    [...html.matchAll(picture)]
      .map(([, source = '']) => decoded(source))
      .filter(source => source && !source.startsWith('data:') && URL.canParse(source, base))
      .map(source => new URL(source, base).href),
  ),
]

/**
 * Inserts the addresses of the stored pictures into an imported page. Pictures that couldn't be stored become links to
 * the original.
 */
export const withPictures = (html: string, base: string, stored: Map<string, string>): string =>
  html.replace(picture, (all, source: string) => {
    if (source.startsWith('data:') || !URL.canParse(decoded(source), base)) return all
    const { href, pathname } = new URL(decoded(source), base)
    const path = stored.get(href)
    if (path) return all.replace(`src="${source}"`, `src="${path}"`)
    return `<a href="${encoded(href)}">${encoded(pathname.split('/').at(-1) || href).replaceAll('<', '&lt;')}</a>`
  })
