import { Parser } from 'htmlparser2'
import sanitize from 'sanitize-html'
import { HttpError } from '../core/httpError.ts'

const color = /^(#[0-9a-f]{3,8}|(rgb|hsl)a?\([\d\s,.%/]+\)|[a-z]+)$/i
const word = /^[a-z-]+$/
const sizes =
  /^(auto|\d{1,4}(\.\d+)?(px|pt|em|rem|%|cm|mm|in)?)( (auto|\d{1,4}(\.\d+)?(px|pt|em|rem|%|cm|mm|in)?)){0,3}$/
const line = /^[a-z0-9#.,%() ]+$/i

const sides = (name: string, values: RegExp[]) =>
  Object.fromEntries(
    [name, ...['top', 'right', 'bottom', 'left'].map(side => `${name}-${side}`)].map(one => [one, values]),
  )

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
  ...sides('margin', [sizes]),
  ...sides('padding', [sizes]),
  ...sides('border', [line]),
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
  const [path = '', ...rest] = address.split('?')
  if (!rest.length) return address
  const query = rest
    .join('?')
    .split('&')
    .filter(part => !/^SI=/.test(part))
  const isFile = /(^|[/=])uploads\//.test(address)
  const parameters = isFile ? query.filter(part => !/^(h=[0-9a-f]*|i=\d*)$/.test(part)) : query
  return [path, parameters.join('&')].filter(Boolean).join('?')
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

export function cacheTexts(texts: string[], found: (ParsedText | null)[]) {
  const last = new Set<string>()
  found.forEach((reading, at) => {
    for (const key of [texts[at]!, reading?.clean ?? texts[at]!]) {
      evict(key)
      parsedTexts.set(key, reading)
      cachedCharacters += key.length
      last.add(key)
    }
  })
  for (const key of parsedTexts.keys()) {
    if (cachedCharacters <= maxCachedCharacters || last.has(key)) break
    evict(key)
  }
}

/** Returns the cached result for this text, if any. Throws if the markup is nested too deeply. */
function cachedText(html: string): ParsedText | undefined {
  const reading = parsedTexts.get(html)
  if (reading === null || (!reading && isTooDeep(html))) throw new HttpError(400, 'This text is nested too deeply')
  return reading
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
  const open = new Map<string, number>()
  let depth = 0
  for (const [, end, name = ''] of html.toLowerCase().matchAll(/<(\/?)([a-z][^\s/>]*)/g)) {
    const count = open.get(name) ?? 0
    if (voidTags.includes(name) || (end && !count)) continue
    open.set(name, count + (end ? -1 : 1))
    depth += end ? -1 : 1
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

function extractLines(html: string, enough = Infinity): string {
  const parts: string[] = []
  let characters = 0
  const breakLine = (name: string) => void (inlineTags.has(name) || parts.push(lineEnd))
  const parser = new Parser({
    ontext(text) {
      parts.push(text)
      characters += text.trim().length
    },
    onopentag: breakLine,
    onclosetag: breakLine,
  })
  for (let at = 0; at < html.length && characters <= enough; at += chunkSize)
    parser.write(html.slice(at, at + chunkSize))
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
