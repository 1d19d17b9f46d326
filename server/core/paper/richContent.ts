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

type Runs = { text: string }[]
type Block = { text: Runs; margin: number[] } | { rows: Runs[][] } | { image: string; fit: number[]; margin: number[] }

const hasWords = (runs: Runs) => runs.some(({ text }) => text.trim())

/** Rows of one length, which the page needs, between lines. */
function drawTable(rows: Runs[][]): Content[] {
  const filled = rows.filter(row => row.some(hasWords))
  const width = Math.max(0, ...filled.map(row => row.length))
  const body = filled.map(row => Array.from({ length: width }, (_, at): TableCell => ({ text: row[at] ?? '' })))
  return width ? [{ table: { body }, layout: 'rows', margin: [0, 2, 0, 8] }] : []
}

/**
 * A text with markup as paragraphs and tables, with these pictures, by the names of their files. Other pictures, those in
 * tables, and what else has no words are left out.
 */
export function richContent(html: string, pictures: Record<string, string> = {}): Content[] {
  const content: Block[] = []
  const open: string[] = []
  /** How far each of the open lists has come; nothing for those without numbers. */
  const lists: (number | undefined)[] = []
  /** Tables within a table are a part of its cells. */
  let rows: Runs[][] | undefined

  /** The sign of a point, until its words follow, which often stand in a paragraph of their own. */
  let sign: Runs | undefined

  function start(prefix = '') {
    if (sign && !prefix && here() === sign) return
    const cell = rows?.at(-1)?.at(-1)
    if (cell) cell.push({ text: `${hasWords(cell) ? '\n' : ''}${prefix}` })
    else if (!rows) content.push({ text: prefix ? [{ text: prefix }] : [], margin: [lists.length * 12, 0, 0, 4] })
    sign = prefix ? here() : undefined
  }
  function here(): Runs {
    if (rows) return rows.at(-1)?.at(-1) ?? []
    const last = content.at(-1)
    if (last && 'text' in last) return last.text
    start()
    return here()
  }
  function draw(image: string) {
    const left = lists.length * 12
    content.push({ image, fit: [510 - left, 300], margin: [left, 2, 0, 8] }, { text: [], margin: [left, 0, 0, 4] })
    sign = undefined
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
      const image = name === 'img' && !rows && pictures[/[^/]+$/.exec(src)?.[0] ?? '']
      if (image) draw(image)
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
