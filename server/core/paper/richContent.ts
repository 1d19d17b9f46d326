import type { Content, TableCell } from 'pdfmake/interfaces.js'
import { Parser } from 'htmlparser2'

const marks: Record<string, object> = {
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

/** Its data address, and how wide it is by itself, in points. */
export interface PaperPicture {
  image: string
  width: number
}

/** As large as there is room for it, and never larger than it is. */
export const fitted = ({ image, width }: PaperPicture, room: number) => ({
  image,
  fit: [Math.min(room, width), 300] satisfies [number, number],
})

type Runs = { text: string }[]
type Cell = (Runs | PaperPicture)[]
type Block = { text: Runs; margin: number[] } | { rows: Cell[][] } | (ReturnType<typeof fitted> & { margin: number[] })

const pageWidth = 510
const hasWords = (runs: Runs) => runs.some(({ text }) => text.trim())
const isFilled = (part: Cell[number]) => !Array.isArray(part) || hasWords(part)

/** The words after the last picture. */
function lastWords(cell: Cell): Runs {
  const last = cell.at(-1)
  return Array.isArray(last) ? last : (cell[cell.push([]) - 1] as Runs)
}

/** Rows of one length, which the page needs, between lines. */
function drawTable(rows: Cell[][]): Content[] {
  const filled = rows.filter(row => row.some(cell => cell.some(isFilled)))
  const width = Math.max(0, ...filled.map(row => row.length))
  const drawn = (part: Cell[number]) => (Array.isArray(part) ? { text: part } : fitted(part, pageWidth / width - 6))
  const body = filled.map(row =>
    Array.from({ length: width }, (_, at): TableCell => ({ stack: (row[at] ?? []).filter(isFilled).map(drawn) })),
  )
  return width ? [{ table: { body }, layout: 'rows', margin: [0, 2, 0, 8] }] : []
}

/**
 * A text with markup as paragraphs and tables, with these pictures, by the names of their files. Other pictures, and what
 * else has no words, are left out.
 */
export function richContent(html: string, pictures: Record<string, PaperPicture> = {}): Content[] {
  const content: Block[] = []
  const open: string[] = []
  /** How far each of the open lists has come; nothing for those without numbers. */
  const lists: (number | undefined)[] = []
  /** Tables within a table are a part of its cells. */
  let rows: Cell[][] | undefined
  const cell = () => rows?.at(-1)?.at(-1)

  /** The sign of a point, until its words follow, which often stand in a paragraph of their own. */
  let sign: Runs | undefined

  function start(prefix = '') {
    if (sign && !prefix && here() === sign) return
    const place = cell()
    const words = place && lastWords(place)
    if (words) words.push({ text: `${hasWords(words) ? '\n' : ''}${prefix}` })
    else if (!rows) content.push({ text: prefix ? [{ text: prefix }] : [], margin: [lists.length * 12, 0, 0, 4] })
    sign = prefix ? here() : undefined
  }
  function here(): Runs {
    if (rows) return lastWords(cell() ?? [])
    const last = content.at(-1)
    if (last && 'text' in last) return last.text
    start()
    return here()
  }
  function draw(picture: PaperPicture) {
    sign = undefined
    if (rows) return void cell()?.push(picture)
    const left = lists.length * 12
    content.push(
      { ...fitted(picture, pageWidth - left), margin: [left, 2, 0, 8] },
      { text: [], margin: [left, 0, 0, 4] },
    )
  }
  function nextPoint(): string {
    const number = lists.at(-1)
    if (number === undefined) return '• '
    lists[lists.length - 1] = number + 1
    return `${number}. `
  }
  const isOuterTable = (name: string) => name === 'table' && !open.includes('table')

  const parser = new Parser({
    onopentag(name, { start: first, src = '' }) {
      if (isOuterTable(name)) content.push({ rows: (rows = []) })
      else if (rows && name === 'tr') rows.push([])
      else if (rows && (name === 'td' || name === 'th')) (rows.at(-1) ?? rows[rows.push([]) - 1])!.push([])
      open.push(name)
      if (name === 'ul' || name === 'ol') lists.push(name === 'ol' ? Number(first) || 1 : undefined)
      const picture = name === 'img' && pictures[/[^/]+$/.exec(src)?.[0] ?? '']
      if (picture) draw(picture)
      else if (name === 'br') here().push({ text: '\n' })
      else if (blocks.has(name)) start(name === 'li' ? nextPoint() : '')
    },
    ontext(text) {
      const words = open.includes('pre') ? text : text.replace(/\s+/g, ' ')
      if (words.trim()) sign = undefined
      here().push(Object.assign({ text: words }, ...open.map(name => marks[name])))
    },
    onclosetag(name) {
      open.pop()
      if (name === 'ul' || name === 'ol') lists.pop()
      if (isOuterTable(name)) rows = undefined
      if (blocks.has(name) && !rows) start()
    },
  })
  parser.end(html)
  return content.flatMap(block => {
    if ('rows' in block) return drawTable(block.rows)
    if ('image' in block) return [block as Content]
    return hasWords(block.text) ? [block as Content] : []
  })
}
