import { Parser } from 'htmlparser2'
import sanitize from 'sanitize-html'
import { Refusal } from '../core/refusal.ts'

const color = /^(#[0-9a-f]{3,8}|(rgb|hsl)a?\([\d\s,.%/]+\)|[a-z]+)$/i
const word = /^[a-z-]+$/
const sizes =
  /^(auto|\d{1,4}(\.\d+)?(px|pt|em|rem|%|cm|mm|in)?)( (auto|\d{1,4}(\.\d+)?(px|pt|em|rem|%|cm|mm|in)?)){0,3}$/
const line = /^[a-z0-9#.,%() ]+$/i

const sides = (name: string, values: RegExp[]) =>
  Object.fromEntries(
    [name, ...['top', 'right', 'bottom', 'left'].map(side => `${name}-${side}`)].map(one => [one, values]),
  )

/** What a text may look like. Nothing here leads out of the text's own place on the page. */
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

/** The app gives these a meaning; others could dress a text up as a part of the page. */
const classes = ['frames', 'no-sort', 'video', 'datatable', 'iframe', 'group', 'full-width']

const tags =
  'p div br hr span font b strong i em u s strike del ins sub sup small mark h1 h2 h3 h4 h5 h6 ul ol li blockquote pre code a img table thead tbody tfoot tr th td caption colgroup col'.split(
    ' ',
  )

/** Web pages are made of these. Without them, their lines would run together. */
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

/** Somebody may paste a file's address into the text itself. */
export const withoutTokens = (text: string): string => text.replace(/\bSI=[0-9a-z]{20,}/g, 'SI=')

/** The author's key to a file is hers alone: each reader's app puts in its own. */
function withoutToken(address: string): string {
  const [path = '', ...rest] = address.split('?')
  if (!rest.length) return address
  const query = rest
    .join('?')
    .split('&')
    .filter(part => !/^SI=/.test(part))
  const isFile = /(^|[/=])uploads\//.test(address)
  const kept = isFile ? query.filter(part => !/^(h=[0-9a-f]*|i=\d*)$/.test(part)) : query
  return [path, kept.join('&')].filter(Boolean).join('?')
}

export interface Reading {
  clean: string
  plain: string
}

/** In letters, markup included. */
export const longestText = 1_000_000

/** The texts of the last large requests, by their markup; null for what is refused. */
const readings = new Map<string, Reading | null>()
/** Of all keys, beside those of the last request. */
const mostLetters = 5_000_000
let letters = 0

function forget(key: string) {
  if (readings.delete(key)) letters -= key.length
}

export function keepReadings(texts: string[], found: (Reading | null)[]) {
  const last = new Set<string>()
  found.forEach((reading, at) => {
    for (const key of [texts[at]!, reading?.clean ?? texts[at]!]) {
      forget(key)
      readings.set(key, reading)
      letters += key.length
      last.add(key)
    }
  })
  for (const key of readings.keys()) {
    if (letters <= mostLetters || last.has(key)) break
    forget(key)
  }
}

/** What was read of this text already. Refuses what nobody could read. */
function readingOf(html: string): Reading | undefined {
  const reading = readings.get(html)
  if (reading === null || (!reading && isTooDeep(html))) throw new Refusal(400, 'This text is nested too deeply')
  return reading
}

/** Markup as it may be stored: without scripts, foreign styles and keys to files. Cleaning it again changes nothing. */
export function cleanHtml(html: string): string {
  const clean = readingOf(html)?.clean ?? sanitize(html, rules)
  // Signs such as "&" are written as five.
  if (clean.length > 2 * longestText) throw new Refusal(413, 'The text is too long.')
  return clean
}

/** All at once, where nobody waits for it; null for what nobody could read. */
export function readText(html: string): Reading | null {
  if (isTooDeep(html)) return null
  const clean = sanitize(html, rules)
  return { clean, plain: readWords(clean) }
}

const empty = ['br', 'hr', 'img', 'col', 'input', 'wbr']

const mostOpen = 5000

/** Beyond some thousand open tags, reading takes seconds, in which nobody else gets an answer. */
export function isTooDeep(html: string): boolean {
  if (html.length < '<b>'.length * mostOpen) return false
  const open = new Map<string, number>()
  let depth = 0
  for (const [, end, name = ''] of html.toLowerCase().matchAll(/<(\/?)([a-z][^\s/>]*)/g)) {
    const count = open.get(name) ?? 0
    if (empty.includes(name) || (end && !count)) continue
    open.set(name, count + (end ? -1 : 1))
    depth += end ? -1 : 1
    if (depth > mostOpen) return true
  }
  return false
}

/** What a person reads of it, in one line: all, or at least so many letters of it. */
export const plainText = (html: string, enough?: number): string => readingOf(html)?.plain ?? readWords(html, enough)

const lineEnd = '\u2028'
const inOneLine = (text: string) => text.replace(/\s+/g, ' ').trim()

/** The same for a letter, each paragraph in a line of its own. */
export const plainLines = (html: string): string =>
  linesOf(html).split(lineEnd).map(inOneLine).filter(Boolean).join('\n')

const readWords = (html: string, enough?: number) => inOneLine(linesOf(html, enough))

function linesOf(html: string, enough = Infinity): string {
  const words: string[] = []
  let letters = 0
  const breakLine = (name: string) => void (inline.has(name) || words.push(lineEnd))
  const parser = new Parser({
    ontext(text) {
      words.push(text)
      letters += text.trim().length
    },
    onopentag: breakLine,
    onclosetag: breakLine,
  })
  for (let at = 0; at < html.length && letters <= enough; at += piece) parser.write(html.slice(at, at + piece))
  parser.end()
  return words.join('')
}

const piece = 4000

const inline = new Set('span font b strong i em u s strike del ins sub sup small mark a code'.split(' '))

/** Whether there is anything to see: an empty paragraph is nothing, a picture is something. */
export const hasContent = (html: string): boolean => /<img/.test(html) || plainText(html, 1) !== ''

const usualExcerpt = 140

/** The beginning, for those who are told of it. */
export const excerpt = (text: string, length = usualExcerpt): string =>
  text.length > length ? `${text.slice(0, length).replace(/\s+\S*$/, '')} …` : text

/** The beginning of a markup text as a person reads it. */
export const beginning = (html: string, length = usualExcerpt): string => excerpt(readWords(html, length), length)

/** The people and groups that a text names with "@". */
export function mentioned(html: string): { userIDs: number[]; groupIDs: number[] } {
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
