import { Parser } from 'htmlparser2'
import sanitize from 'sanitize-html'
import { HttpError } from '../core/httpError.ts'

const color = /^(#[0-9a-f]{3,8}|(rgb|hsl)a?\([\d\s,.%/]+\)|[a-z]+)$/i
const word = /^[a-z-]+$/
const sizes =
  /^(auto|\d{1,4}(\.\d+)?(px|pt|em|rem|%|cm|mm|in)?)( (auto|\d{1,4}(\.\d+)?(px|pt|em|rem|%|cm|mm|in)?)){0,3}$/
const line = /^[a-z0-9#.,%() ]+$/i

/** Allows a style such as `margin`, and the same for single sides, such as `margin-top`. */
const withSides = (name: string, values: RegExp[]) => ({
  [name]: values,
  [`${name}-top`]: values,
  [`${name}-right`]: values,
  [`${name}-bottom`]: values,
  [`${name}-left`]: values,
})

/** Allowed styles. None of them can move a text out of its place on the page. */
const styles = {
  color: [color],
  'background-color': [color],
  background: [color],
  'text-align': [word],
  'text-decoration': [word],
  'vertical-align': [word],
  'white-space': [word],
  'font-weight': [/^(\w+)$/],
  'font-style': [word],
  'font-size': [sizes, word],
  'font-family': [/^[\w\s,'"-]+$/],
  width: [sizes],
  height: [sizes],
  'line-height': [sizes, word],
  'text-indent': [sizes],
  'border-collapse': [word],
  'border-spacing': [sizes],
  'list-style-type': [word],
  ...withSides('margin', [sizes]),
  ...withSides('padding', [sizes]),
  ...withSides('border', [line]),
}

/** Classes that the app uses in texts. Any others could make a text look like a part of the page. */
const classes = ['frames', 'no-sort', 'video', 'datatable', 'iframe', 'group', 'full-width']

const tags =
  'p div br hr span font b strong i em u s strike del ins sub sup small mark h1 h2 h3 h4 h5 h6 ul ol li blockquote pre code a img table thead tbody tfoot tr th td caption colgroup col'.split(
    ' ',
  )

/** Block elements of web pages. They become `div`, since otherwise their lines would run together. */
const containers =
  'section article aside center header footer main nav address figure figcaption details summary dl dt dd'.split(' ')

const cellLayout = ['colspan', 'rowspan', 'align', 'valign', 'bgcolor', 'width', 'height']

const rules: sanitize.IOptions = {
  allowedTags: tags,
  allowedAttributes: {
    '*': ['style', 'class', 'dir', 'lang', 'title'],
    a: ['href', 'target'],
    img: ['src', 'alt', 'name', 'width', 'height'],
    font: ['color', 'size', 'face'],
    table: ['border', 'cellpadding', 'cellspacing', 'align', 'width'],
    ol: ['start', 'type'],
    th: cellLayout,
    td: cellLayout,
    col: ['span', 'width'],
    colgroup: ['span', 'width'],
  },
  allowedClasses: { '*': classes },
  allowedStyles: { '*': styles },
  allowedSchemes: ['http', 'https', 'mailto', 'tel'],
  allowedSchemesByTag: { img: ['http', 'https', 'data'] },
  allowProtocolRelative: false,
  transformTags: {
    ...Object.fromEntries(containers.map(tag => [tag, 'div'])),
    a: (tagName, { href, ...others }) => ({
      tagName,
      attribs: { ...others, ...(href !== undefined && { href: withoutToken(href) }) },
    }),
    img: (tagName, { src = '', ...others }) => ({
      tagName,
      attribs: { ...others, src: /^data:(?!image\/(png|jpeg|gif|webp);base64,)/i.test(src) ? '' : withoutToken(src) },
    }),
  },
  textFilter: text => withoutTokens(text),
}

/** Removes access tokens from text, since users may paste the address of a file. */
export const withoutTokens = (text: string): string => text.replace(/\bSI=[0-9a-z]{20,}/g, 'SI=')

/** Removes the author's access token from the address of a file. Each reader's app adds its own. */
function withoutToken(address: string): string {
  const queryStart = address.indexOf('?')
  if (queryStart < 0) return address
  const path = address.slice(0, queryStart)
  const parameters = address.slice(queryStart + 1).split('&')
  const isFile = /(^|[/=])uploads\//.test(address)
  // `SI` is the token of a user. `h` and `i` are the hash and the ID of a file.
  const tokenPattern = isFile ? /^(SI=.*|h=[0-9a-f]*|i=\d*)$/s : /^SI=/
  const query = parameters.filter(parameter => !tokenPattern.test(parameter)).join('&')
  return [path, query].filter(Boolean).join('?')
}

export interface ParsedText {
  clean: string
  plain: string
}

/** Maximum number of characters, including markup. */
export const maxTextLength = 1_000_000

/** Caches the texts of the last large requests by their markup. Rejected texts are null. */
const parsedTexts = new Map<string, ParsedText | null>()
/** Maximum length of all cached keys, not counting those of the last request. */
const maxCachedCharacters = 5_000_000
let cachedCharacters = 0

function evict(key: string) {
  if (parsedTexts.delete(key)) cachedCharacters -= key.length
}

/** Caches the results of `parseText` for these texts. The texts of earlier requests are removed if there are too many. */
export function cacheTexts(texts: string[], parsed: (ParsedText | null)[]) {
  const newKeys = new Set<string>()
  for (const [index, text] of texts.entries()) {
    const result = parsed[index]!
    // The clean markup is a key, too, since it is cleaned or read again later.
    for (const key of [text, result?.clean ?? text]) {
      evict(key)
      parsedTexts.set(key, result)
      cachedCharacters += key.length
      newKeys.add(key)
    }
  }
  for (const key of parsedTexts.keys()) {
    if (cachedCharacters <= maxCachedCharacters || newKeys.has(key)) break
    evict(key)
  }
}

/** Returns the cached result for this text, if any. Throws if the markup is nested too deeply. */
function cachedText(html: string): ParsedText | undefined {
  const result = parsedTexts.get(html)
  const isRejected = result === null || (result === undefined && isTooDeep(html))
  if (isRejected) throw new HttpError(400, 'This text has too many levels')
  return result
}

/**
 * Sanitizes markup before it is stored: removes scripts, unknown styles and access tokens of files. Cleaning it again
 * changes nothing.
 */
export function cleanHtml(html: string): string {
  const clean = cachedText(html)?.clean ?? sanitize(html, rules)
  // Escaping makes texts longer: "&" becomes five characters.
  if (clean.length > 2 * maxTextLength) throw new HttpError(413, 'The text is too long.')
  return clean
}

/** Returns the clean markup and the visible text, or null if it is nested too deeply. Call this in a worker thread. */
export function parseText(html: string): ParsedText | null {
  if (isTooDeep(html)) return null
  const clean = sanitize(html, rules)
  return { clean, plain: extractText(clean) }
}

const voidTags = ['br', 'hr', 'img', 'col', 'input', 'wbr']

const maxOpenTags = 5000

/** Whether the HTML has so many unclosed tags that parsing it would take seconds and block the event loop. */
export function isTooDeep(html: string): boolean {
  if (html.length < '<b>'.length * maxOpenTags) return false
  /** The number of unclosed tags by their name. */
  const openCounts = new Map<string, number>()
  let depth = 0
  for (const [, slash, name = ''] of html.toLowerCase().matchAll(/<(\/?)([a-z][^\s/>]*)/g)) {
    if (voidTags.includes(name)) continue
    const openCount = openCounts.get(name) ?? 0
    const isEndTag = slash === '/'
    // Ignore the end of a tag that was never opened.
    if (isEndTag && !openCount) continue
    const change = isEndTag ? -1 : 1
    openCounts.set(name, openCount + change)
    depth += change
    if (depth > maxOpenTags) return true
  }
  return false
}

/** Returns the visible text on one line: all of it, or at least the first `enough` characters. */
export const plainText = (html: string, enough?: number): string => cachedText(html)?.plain ?? extractText(html, enough)

const lineEnd = '\u2028'
const collapseWhitespace = (text: string) => text.replace(/\s+/g, ' ').trim()

/** Returns the visible text with one line for each paragraph, for emails. */
export const plainLines = (html: string): string =>
  extractLines(html).split(lineEnd).map(collapseWhitespace).filter(Boolean).join('\n')

const extractText = (html: string, enough?: number) => collapseWhitespace(extractLines(html, enough))

/** Returns the visible text with a `lineEnd` at each block tag: all of it, or at least the first `enough` characters. */
function extractLines(html: string, enough = Infinity): string {
  const parts: string[] = []
  let characterCount = 0
  const breakLine = (tagName: string) => {
    if (!inlineTags.has(tagName)) parts.push(lineEnd)
  }
  const parser = new Parser({
    ontext(text) {
      parts.push(text)
      characterCount += text.trim().length
    },
    onopentag: breakLine,
    onclosetag: breakLine,
  })
  for (let start = 0; start < html.length && characterCount <= enough; start += chunkSize) {
    parser.write(html.slice(start, start + chunkSize))
  }
  parser.end()
  return parts.join('')
}

const chunkSize = 4000

const inlineTags = new Set('span font b strong i em u s strike del ins sub sup small mark a code'.split(' '))

/** Whether the HTML shows anything, such as text or a picture. Empty paragraphs don't count. */
export const hasContent = (html: string): boolean => /<img/.test(html) || plainText(html, 1) !== ''

const defaultExcerptLength = 140

/** Returns the beginning of a text, for notifications. */
export const excerpt = (text: string, length = defaultExcerptLength): string =>
  text.length > length ? `${text.slice(0, length).replace(/\s+\S*$/, '')} …` : text

/** Returns the beginning of the visible text. */
export const beginning = (html: string, length = defaultExcerptLength): string =>
  excerpt(extractText(html, length), length)

/** Returns the users and groups that a text mentions with "@". */
export function findMentions(html: string): { userIDs: number[]; groupIDs: number[] } {
  const userIDs: number[] = []
  const groupIDs: number[] = []
  if (!html.includes('/user')) return { userIDs, groupIDs }
  const parser = new Parser({
    onopentag(name, { href = '' }) {
      if (name !== 'a') return
      const [, userID] = /\/user\/(?:show|detail)\/(\d{1,15})$/.exec(href) ?? []
      const [, groupID] = /\/user\?groupID=(\d{1,15})$/.exec(href) ?? []
      if (userID) userIDs.push(Number(userID))
      if (groupID) groupIDs.push(Number(groupID))
    },
  })
  parser.end(html)
  return { userIDs, groupIDs }
}
