import { unzipSync } from 'fflate'
import { Parser } from 'htmlparser2'
import { readFile } from 'node:fs/promises'
import { decodeUnicode, olderCharset } from './decode.ts'

// Large files take their time: to be called in a thread of its own.

/** Dates of XLSX files come as numbers of days. */
export type ReadCell = string | number

export interface ReadRow {
  /** Counted from 1, as spreadsheets show it. */
  line: number
  cells: ReadCell[]
  /** The places of those that the spreadsheet shows as dates or times. */
  dates?: number[]
}

export interface ReadTable {
  /** Of the sheet; none in a CSV file. */
  name?: string
  rows: ReadRow[]
  /** The day that the file counts as 0, in days since 1970. */
  firstDay: number
  /** Which letters it means depends on its language. */
  isOlder?: true
}

export interface Limits {
  rows: number
  /** Signs in all cells together. */
  signs: number
}

interface Wish {
  /** In which the file may be written, the likeliest first, in case that it is an older one. */
  languages?: string[]
  /** So many sheets. */
  most?: number
}

const usualFirstDay = -25_569
const firstDayOf1904 = -24_107

/** Nothing that is unpacked may fill the memory. */
const mostBytes = 64_000_000

type Failure = 'unreadable' | 'tooLong'

/**
 * The filled rows of a CSV file, or of the visible sheets of an XLSX file. "unreadable" is neither, "tooLong" has more
 * than the limits allow.
 */
export async function readSheets(path: string, limits: Limits, wish: Wish = {}): Promise<ReadTable[] | Failure> {
  const file = await readFile(path)
  if (file.length > mostBytes) return 'tooLong'
  let tables: ReadTable[] | 'tooLong'
  try {
    tables = isZip(file) ? readXlsx(file, wish.most) : [readText(file, wish.languages)]
  } catch {
    return 'unreadable'
  }
  if (tables === 'tooLong') return tables
  const filled = tables.map(({ rows, ...table }) => ({
    ...table,
    rows: rows.filter(({ cells }) => cells.some(cell => String(cell ?? '').trim())),
  }))
  const rows = filled.flatMap(table => table.rows)
  const signs = rows.reduce(
    (sum, { cells }) => sum + cells.reduce<number>((all, one) => all + String(one).length, 0),
    0,
  )
  return rows.length > limits.rows || signs > limits.signs ? 'tooLong' : filled
}

/** The first one alone. */
export async function readSheet(path: string, limits: Limits, ...languages: string[]): Promise<ReadTable | Failure> {
  const tables = await readSheets(path, limits, { languages, most: 1 })
  return typeof tables === 'string' ? tables : tables[0]!
}

const isZip = (file: Buffer) => file.subarray(0, 4).equals(Buffer.from('PK\x03\x04', 'latin1'))

function readText(file: Buffer, languages: string[] = []): ReadTable {
  const unicode = decodeUnicode(file)
  const text = unicode ?? new TextDecoder(olderCharset(...languages)).decode(file)
  if (text.includes('\0')) throw new Error('This is no text')
  return { rows: readCsv(text), firstDay: usualFirstDay, ...(unicode === undefined && { isOlder: true }) }
}

/** Whatever stands most often in the first row that has any, outside of quotes: a title may stand above. */
function separatorOf(text: string): string {
  const beginning = text.slice(0, 10_000).replace(/"(?:[^"]|"")*"/g, '')
  const head = /^.*[;,\t].*$/m.exec(beginning)?.[0] ?? ''
  const count = (sign: string) => head.split(sign).length
  return [';', ',', '\t'].reduce((best, sign) => (count(sign) > count(best) ? sign : best))
}

function readCsv(text: string): ReadRow[] {
  const separator = separatorOf(text)
  const rows: ReadRow[] = []
  let cells: string[] = []
  // A field in quotes may hold separators and line breaks.
  const field = new RegExp(`(?:"([^"]*(?:""[^"]*)*)"|)([^${separator}\\r\\n]*)(${separator}|\\r\\n|\\n|\\r|$)`, 'y')
  while (field.lastIndex < text.length) {
    const [, quoted, plain = '', end] = field.exec(text)!
    cells.push(asTyped(quoted === undefined ? plain : quoted.replaceAll('""', '"') + plain))
    if (end === separator && field.lastIndex < text.length) continue
    rows.push({ line: rows.length + 1, cells })
    cells = []
  }
  return rows
}

/** What keeps a program from taking a text for a formula is no part of the text. */
const asTyped = (text: string) => text.replace(/^'(?=[=+\-@＝＋－＠\t\r\n])/, '')

type Attributes = Record<string, string>

interface Reader {
  open?(name: string, attributes: Attributes): void
  text?(text: string): void
  close?(name: string): void
}

/** Some programs put a prefix before every name. */
const plainName = (name: string) => name.slice(name.indexOf(':') + 1)

/** A spreadsheet has ten. With millions, the parser would be at it for hours. */
const deepest = 100

function readXml(file: Uint8Array | undefined, reader: Reader) {
  let depth = 0
  const parser = new Parser(
    {
      onopentag(name, attributes) {
        if (++depth > deepest) throw new Error('This is no spreadsheet')
        reader.open?.(plainName(name), attributes)
      },
      ontext: text => reader.text?.(text),
      onclosetag(name) {
        depth--
        reader.close?.(plainName(name))
      },
    },
    { xmlMode: true },
  )
  parser.end(new TextDecoder().decode(file ?? new Uint8Array()))
}

function readXlsx(file: Buffer, most = Infinity): ReadTable[] | 'tooLong' {
  let bytes = 0
  const files = unzipSync(file, {
    filter({ name, originalSize }) {
      if (!/^xl\/((workbook|sharedStrings|styles|worksheets\/[^/]+)\.xml|_rels\/workbook\.xml\.rels)$/i.test(name))
        return false
      bytes += originalSize
      return bytes <= mostBytes
    },
  })
  if (bytes > mostBytes) return 'tooLong'

  const sheets: { ID?: string; name?: string }[] = []
  let firstDay = usualFirstDay
  readXml(files['xl/workbook.xml'], {
    open(name, attributes) {
      if (name === 'workbookPr' && /^(1|true)$/.test(attributes.date1904 ?? '')) firstDay = firstDayOf1904
      if (name !== 'sheet' || attributes.state?.toLowerCase().includes('hidden')) return
      sheets.push({ ID: Object.entries(attributes).find(([key]) => key.endsWith(':id'))?.[1], name: attributes.name })
    },
  })
  const paths = new Map<string, string>()
  readXml(files['xl/_rels/workbook.xml.rels'], {
    open(name, { Id = '', Target = '' }) {
      if (name === 'Relationship') paths.set(Id, Target.startsWith('/') ? Target.slice(1) : `xl/${Target}`)
    },
  })
  const texts = readTexts(files['xl/sharedStrings.xml'])
  const dateStyles = readDateStyles(files['xl/styles.xml'])
  const tables: ReadTable[] = []
  let cells = 0
  for (const { ID = '', name } of sheets) {
    // A chart may have a sheet of its own.
    const content = files[paths.get(ID) ?? '']
    if (!content || tables.length >= most) continue
    const { rows, count } = readRows(content, texts, dateStyles, mostCells - cells)
    cells += count
    if (cells > mostCells) return 'tooLong'
    tables.push({ name, rows, firstDay })
  }
  if (!tables.length) throw new Error('There is no sheet')
  return tables
}

/** Those that every spreadsheet has, by their numbers. */
const isUsualDate = (format: number) =>
  (format >= 14 && format <= 22) ||
  (format >= 27 && format <= 36) ||
  (format >= 45 && format <= 47) ||
  (format >= 50 && format <= 58)

/** What stands in quotes, in brackets or behind a backslash is shown as it is. */
const isDateFormat = (code: string) => /[dmyhs]/i.test(code.replace(/"[^"]*"|\[[^\]]*\]|[\\_*]./g, ''))

/** The styles whose numbers are shown as dates or times. */
function readDateStyles(file?: Uint8Array): Set<number> {
  const formats = new Map<number, boolean>()
  const styles: number[] = []
  let isOfCells = false
  readXml(file, {
    open(name, { numFmtId, formatCode = '' }) {
      if (name === 'numFmt') formats.set(Number(numFmtId), isDateFormat(formatCode))
      if (name === 'cellXfs') isOfCells = true
      if (name === 'xf' && isOfCells) styles.push(Number(numFmtId))
    },
    close(name) {
      if (name === 'cellXfs') isOfCells = false
    },
  })
  return new Set(styles.flatMap((format, style) => ((formats.get(format) ?? isUsualDate(format)) ? [style] : [])))
}

/** Cells name their texts by number, since many are the same. */
function readTexts(file?: Uint8Array): string[] {
  const texts: string[] = []
  let isText = false
  let isPhonetic = false
  readXml(file, {
    open(name) {
      if (name === 'si') texts.push('')
      if (name === 'rPh') isPhonetic = true
      isText = name === 't' && !isPhonetic
    },
    text(text) {
      if (isText) texts[texts.length - 1] += text
    },
    close(name) {
      isText = false
      if (name === 'rPh') isPhonetic = false
    },
  })
  return texts
}

/** "A" is 0, "AB" 27. */
const columnOf = (reference: string) =>
  Array.from(reference.replace(/\d+$/, '')).reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1

/** As many as any list of things has. */
const mostColumns = 500

/** A few bytes can name a cell far to the right, in each of many rows. */
const mostCells = 3_000_000

function readRows(file: Uint8Array, texts: string[], dateStyles: Set<number>, most: number) {
  const rows: ReadRow[] = []
  let row: ReadRow | undefined
  let count = 0
  let type = ''
  let isDate = false
  let at = -1
  let value = ''
  let isValue = false
  const valueOf = (): ReadCell => {
    if (type === 's') return texts[Number(value)] ?? ''
    if (type === 'e') return ''
    if (type === 'b') return value
    return type === '' || type === 'n' ? (value === '' ? '' : Number(value)) : value
  }
  readXml(file, {
    open(name, { r, t = '', s }) {
      if (name === 'row') {
        row = { line: Number(r) || (row?.line ?? 0) + 1, cells: [] }
        at = -1
      } else if (name === 'c') {
        at = r ? columnOf(r) : at + 1
        type = t
        isDate = t === 'd' || ((t === '' || t === 'n') && dateStyles.has(Number(s ?? 0)))
        value = ''
      }
      isValue = name === 'v' || name === 't'
    },
    text(text) {
      if (isValue) value += text
    },
    close(name) {
      isValue = false
      if (name !== 'c' || !row || at < 0 || at >= mostColumns || value === '') return
      const { cells } = row
      count += Math.max(0, at + 1 - cells.length)
      if (count > most) return
      // There may be millions of empty ones.
      if (!cells.length) rows.push(row)
      while (cells.length < at) cells.push('')
      cells[at] = valueOf()
      if (isDate) (row.dates ??= []).push(at)
    },
  })
  return { rows, count }
}
