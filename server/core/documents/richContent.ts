import type { Content, TableCell } from 'pdfmake/interfaces.js'
import { Parser } from 'htmlparser2'

const textStyles: Record<string, object> = {
  b: { bold: true },
  strong: { bold: true },
  i: { italics: true },
  em: { italics: true },
  u: { decoration: 'underline' },
  s: { decoration: 'lineThrough' },
  del: { decoration: 'lineThrough' },
  th: { bold: true },
  ...Object.fromEntries([1, 2, 3, 4, 5, 6].map(level => [`h${level}`, { bold: true }])),
}
const blocks = new Set('p div h1 h2 h3 h4 h5 h6 ul ol li blockquote pre'.split(' '))

/** A picture for a PDF: its data URL, and its natural width in points. */
export interface PdfImage {
  image: string
  width: number
}

/** Scales a picture down to the available width, but never up. */
export const fitToWidth = ({ image, width }: PdfImage, room: number) => ({
  image,
  fit: [Math.min(room, width), 300] satisfies [number, number],
})

type Runs = { text: string }[]
type Cell = (Runs | PdfImage)[]
type Block =
  { text: Runs; margin: number[] } | { rows: Cell[][] } | (ReturnType<typeof fitToWidth> & { margin: number[] })

const pageWidth = 510
const hasText = (runs: Runs) => runs.some(({ text }) => text.trim())
const isFilled = (part: Cell[number]) => !Array.isArray(part) || hasText(part)

/** Returns the text after the last picture of a cell. It may still be empty. */
function lastText(cell: Cell): Runs {
  const last = cell.at(-1)
  return Array.isArray(last) ? last : (cell[cell.push([]) - 1] as Runs)
}

/** Converts a table for pdfmake, which requires rows of equal length. */
function toPdfTable(rows: Cell[][]): Content[] {
  const filled = rows.filter(row => row.some(cell => cell.some(isFilled)))
  const width = Math.max(0, ...filled.map(row => row.length))
  const toContent = (part: Cell[number]) =>
    Array.isArray(part) ? { text: part } : fitToWidth(part, pageWidth / width - 6)
  const body = filled.map(row =>
    Array.from({ length: width }, (_, at): TableCell => ({ stack: (row[at] ?? []).filter(isFilled).map(toContent) })),
  )
  return width ? [{ table: { body }, layout: 'rows', margin: [0, 2, 0, 8] }] : []
}

/**
 * Converts HTML to paragraphs and tables. `pictures` are by file name; other pictures and empty elements are left out.
 */
export function richContent(html: string, pictures: Record<string, PdfImage> = {}): Content[] {
  const content: Block[] = []
  const openTags: string[] = []
  /** The next number of each open list; undefined for bullet lists. */
  const lists: (number | undefined)[] = []
  /** The open outermost table. Nested tables become a part of its cells. */
  let rows: Cell[][] | undefined
  const cell = () => rows?.at(-1)?.at(-1)

  /** The bullet or number of a list item, until its text follows, which is often in a paragraph of its own. */
  let pendingMarker: Runs | undefined

  function startBlock(prefix = '') {
    if (pendingMarker && !prefix && currentText() === pendingMarker) return
    const cellContent = cell()
    const cellText = cellContent && lastText(cellContent)
    if (cellText) cellText.push({ text: `${hasText(cellText) ? '\n' : ''}${prefix}` })
    else if (!rows) content.push({ text: prefix ? [{ text: prefix }] : [], margin: [lists.length * 12, 0, 0, 4] })
    pendingMarker = prefix ? currentText() : undefined
  }
  function currentText(): Runs {
    if (rows) return lastText(cell() ?? [])
    const last = content.at(-1)
    if (last && 'text' in last) return last.text
    startBlock()
    return currentText()
  }
  function addPicture(picture: PdfImage) {
    pendingMarker = undefined
    if (rows) return void cell()?.push(picture)
    const left = lists.length * 12
    content.push(
      { ...fitToWidth(picture, pageWidth - left), margin: [left, 2, 0, 8] },
      { text: [], margin: [left, 0, 0, 4] },
    )
  }
  function nextMarker(): string {
    const number = lists.at(-1)
    if (number === undefined) return '• '
    lists[lists.length - 1] = number + 1
    return `${number}. `
  }
  const isOuterTable = (name: string) => name === 'table' && !openTags.includes('table')

  const parser = new Parser({
    onopentag(name, { start: first, src = '' }) {
      if (isOuterTable(name)) content.push({ rows: (rows = []) })
      else if (rows && name === 'tr') rows.push([])
      else if (rows && (name === 'td' || name === 'th')) (rows.at(-1) ?? rows[rows.push([]) - 1])!.push([])
      openTags.push(name)
      if (name === 'ul' || name === 'ol') lists.push(name === 'ol' ? Number(first) || 1 : undefined)
      const picture = name === 'img' && pictures[/[^/]+$/.exec(src)?.[0] ?? '']
      if (picture) addPicture(picture)
      else if (name === 'br') currentText().push({ text: '\n' })
      else if (blocks.has(name)) startBlock(name === 'li' ? nextMarker() : '')
    },
    ontext(text) {
      const words = openTags.includes('pre') ? text : text.replace(/\s+/g, ' ')
      if (words.trim()) pendingMarker = undefined
      currentText().push(Object.assign({ text: words }, ...openTags.map(name => textStyles[name])))
    },
    onclosetag(name) {
      openTags.pop()
      if (name === 'ul' || name === 'ol') lists.pop()
      if (isOuterTable(name)) rows = undefined
      if (blocks.has(name) && !rows) startBlock()
    },
  })
  parser.end(html)
  return content.flatMap(block => {
    if ('rows' in block) return toPdfTable(block.rows)
    if ('image' in block) return [block as Content]
    return hasText(block.text) ? [block as Content] : []
  })
}
