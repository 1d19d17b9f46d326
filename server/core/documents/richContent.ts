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
function lastTextIn(cell: Cell): Runs {
  const lastPart = cell.at(-1)
  if (Array.isArray(lastPart)) return lastPart
  const text: Runs = []
  cell.push(text)
  return text
}

/** Converts a paragraph, picture or table for pdfmake. Returns undefined if it is empty. */
function toPdfContent(block: Block): Content | undefined {
  if ('rows' in block) return toPdfTable(block.rows)
  if ('text' in block && !hasText(block.text)) return undefined
  return block as Content
}

/** Converts a table for pdfmake, which requires rows of equal length. Returns undefined if it is empty. */
function toPdfTable(rows: Cell[][]): Content | undefined {
  const filledRows = rows.filter(row => row.some(cell => cell.some(isFilled)))
  if (!filledRows.length) return undefined
  const columnCount = Math.max(...filledRows.map(row => row.length))
  const columnWidth = pageWidth / columnCount - 6
  const toPdfCell = (cell: Cell = []): TableCell => ({
    stack: cell.filter(isFilled).map(part => (Array.isArray(part) ? { text: part } : fitToWidth(part, columnWidth))),
  })
  const body = filledRows.map(row => Array.from({ length: columnCount }, (_, column) => toPdfCell(row[column])))
  return { table: { body }, layout: 'rows', margin: [0, 2, 0, 8] }
}

/**
 * Converts HTML to paragraphs and tables. `pictures` are by file name; other pictures and empty elements are left out.
 */
export function richContent(html: string, pictures: Record<string, PdfImage> = {}): Content[] {
  const content: Block[] = []
  const openTags: string[] = []
  /** The next number of each open list; undefined for bullet lists. */
  const lists: (number | undefined)[] = []
  /** The rows of the open table. A nested table becomes a part of a cell of the outer one. */
  let openRows: Cell[][] | undefined
  /** The bullet or number of a list item, until its text follows, which is often in a paragraph of its own. */
  let pendingMarker: Runs | undefined

  const openCell = () => openRows?.at(-1)?.at(-1)
  const isOuterTable = (name: string) => name === 'table' && !openTags.includes('table')

  /** Returns the text to which the next words belong. */
  function currentText(): Runs {
    // Text between the cells of a table is dropped.
    if (openRows) return lastTextIn(openCell() ?? [])
    const lastBlock = content.at(-1)
    if (lastBlock && 'text' in lastBlock) return lastBlock.text
    // After a table, the text no longer belongs to the list item above it.
    pendingMarker = undefined
    startBlock()
    return currentText()
  }

  /** Begins a paragraph, or a line in a table cell. `marker` is the bullet or number of a list item. */
  function startBlock(marker = '') {
    const isTextOfMarker = !marker && pendingMarker && currentText() === pendingMarker
    if (isTextOfMarker) return
    const cell = openCell()
    if (cell) {
      const cellText = lastTextIn(cell)
      const lineBreak = hasText(cellText) ? '\n' : ''
      cellText.push({ text: `${lineBreak}${marker}` })
    } else if (!openRows) {
      content.push({ text: marker ? [{ text: marker }] : [], margin: [lists.length * 12, 0, 0, 4] })
    }
    pendingMarker = marker ? currentText() : undefined
  }

  /** Returns the bullet or number of the next list item, such as "2. ". */
  function nextMarker(): string {
    const number = lists.at(-1)
    if (number === undefined) return '• '
    lists[lists.length - 1] = number + 1
    return `${number}. `
  }

  function addPicture(picture: PdfImage) {
    pendingMarker = undefined
    if (openRows) {
      openCell()?.push(picture)
      return
    }
    const left = lists.length * 12
    content.push(
      { ...fitToWidth(picture, pageWidth - left), margin: [left, 2, 0, 8] },
      { text: [], margin: [left, 0, 0, 4] },
    )
  }

  /** Begins a table, or a row or cell of the open one. */
  function openTablePart(name: string) {
    if (isOuterTable(name)) {
      openRows = []
      content.push({ rows: openRows })
    } else if (openRows && name === 'tr') {
      openRows.push([])
    } else if (openRows && (name === 'td' || name === 'th')) {
      // In invalid HTML, a cell may be outside of any row.
      if (!openRows.length) openRows.push([])
      openRows.at(-1)!.push([])
    }
  }

  const parser = new Parser({
    onopentag(name, { start: firstNumber, src = '' }) {
      openTablePart(name)
      openTags.push(name)
      if (name === 'ul') lists.push(undefined)
      if (name === 'ol') lists.push(Number(firstNumber) || 1)
      const fileName = /[^/]+$/.exec(src)?.[0] ?? ''
      const picture = name === 'img' ? pictures[fileName] : undefined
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
      if (isOuterTable(name)) openRows = undefined
      if (blocks.has(name) && !openRows) startBlock()
    },
  })
  parser.end(html)
  return content.map(toPdfContent).filter(block => block !== undefined)
}
