import { unzipSync } from 'fflate'
import { Parser } from 'htmlparser2'
import { readFile } from 'node:fs/promises'
import { decodeUnicode, legacyCharset } from './charsets.ts'

// Reads CSV and XLSX files. Call this in a worker thread, since large files take long.

/** The content of a cell. XLSX files store dates as numbers of days. */
export type ReadCell = string | number

export interface ReadRow {
  /** Row number in the spreadsheet, from 1. */
  line: number
  cells: ReadCell[]
  /** Indices of the cells that are formatted as dates or times. */
  dates?: number[]
}

export interface ReadTable {
  /** Name of the sheet; undefined for a CSV file. */
  name?: string
  rows: ReadRow[]
  /** The day from which the file counts its dates, in days since 1970. */
  firstDay: number
  /** Whether the file isn't in Unicode. Its charset was guessed from the languages. */
  isLegacyCharset?: true
}

export interface Limits {
  rows: number
  /** Maximum number of characters in all cells together. */
  signs: number
}

interface SheetOptions {
  /** Possible languages of the file, the likeliest first. Used to guess the charset of a file without Unicode. */
  languages?: string[]
  /** Maximum number of sheets to read. */
  maxSheets?: number
}

const defaultFirstDay = -25_569
const firstDayOf1904 = -24_107

/** Maximum size of an unpacked file in bytes, so that it can't fill the memory. */
const maxFileBytes = 64_000_000

type ReadError = 'unreadable' | 'tooLong'

/**
 * Reads the non-empty rows of a CSV file, or of the visible sheets of an XLSX file. Returns "unreadable" for any other
 * file, and "tooLong" if it exceeds the limits.
 */
export async function readSheets(
  path: string,
  limits: Limits,
  options: SheetOptions = {},
): Promise<ReadTable[] | ReadError> {
  const file = await readFile(path)
  if (file.length > maxFileBytes) return 'tooLong'
  let tables: ReadTable[] | 'tooLong'
  try {
    tables = isZip(file) ? readXlsx(file, options.maxSheets) : [readText(file, options.languages)]
  } catch {
    return 'unreadable'
  }
  if (tables === 'tooLong') return tables
  const filled = tables.map(({ rows, ...table }) => ({
    ...table,
    rows: rows.filter(({ cells }) => cells.some(cell => String(cell ?? '').trim())),
  }))
  const rows = filled.flatMap(table => table.rows)
  const characters = rows.reduce(
    (sum, { cells }) => sum + cells.reduce<number>((all, one) => all + String(one).length, 0),
    0,
  )
  return rows.length > limits.rows || characters > limits.signs ? 'tooLong' : filled
}

/** Reads only the first sheet. */
export async function readSheet(path: string, limits: Limits, ...languages: string[]): Promise<ReadTable | ReadError> {
  const tables = await readSheets(path, limits, { languages, maxSheets: 1 })
  return typeof tables === 'string' ? tables : tables[0]!
}

const isZip = (file: Buffer) => file.subarray(0, 4).equals(Buffer.from('PK\x03\x04', 'latin1'))

function readText(file: Buffer, languages: string[] = []): ReadTable {
  const unicode = decodeUnicode(file)
  const text = unicode ?? new TextDecoder(legacyCharset(...languages)).decode(file)
  if (text.includes('\0')) throw new Error('This is no text')
  return { rows: readCsv(text), firstDay: defaultFirstDay, ...(unicode === undefined && { isLegacyCharset: true }) }
}

/**
 * Returns the most frequent separator in the first line that has one: there may be a title above. Quoted text is
 * ignored.
 */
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
  // A quoted field may contain separators and line breaks.
  const field = new RegExp(`(?:"([^"]*(?:""[^"]*)*)"|)([^${separator}\\r\\n]*)(${separator}|\\r\\n|\\n|\\r|$)`, 'y')
  while (field.lastIndex < text.length) {
    const [, quoted, plain = '', end] = field.exec(text)!
    cells.push(unescapeFormula(quoted === undefined ? plain : quoted.replaceAll('""', '"') + plain))
    if (end === separator && field.lastIndex < text.length) continue
    rows.push({ line: rows.length + 1, cells })
    cells = []
  }
  return rows
}

/** Removes the apostrophe that protects a text from being read as a formula. */
const unescapeFormula = (text: string) => text.replace(/^'(?=[=+\-@＝＋－＠\t\r\n])/, '')

type Attributes = Record<string, string>

interface XmlHandler {
  open?(name: string, attributes: Attributes): void
  text?(text: string): void
  close?(name: string): void
}

/** Removes the namespace prefix, which some programs add to all element names. */
const plainName = (name: string) => name.slice(name.indexOf(':') + 1)

/** Maximum depth of the XML elements. A real spreadsheet has ten levels; with millions, parsing would take hours. */
const maxXmlDepth = 100

function readXml(file: Uint8Array | undefined, reader: XmlHandler) {
  let depth = 0
  const parser = new Parser(
    {
      onopentag(name, attributes) {
        if (++depth > maxXmlDepth) throw new Error('This is no spreadsheet')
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

function readXlsx(file: Buffer, maxSheets = Infinity): ReadTable[] | 'tooLong' {
  let bytes = 0
  const files = unzipSync(file, {
    filter({ name, originalSize }) {
      if (!/^xl\/((workbook|sharedStrings|styles|worksheets\/[^/]+)\.xml|_rels\/workbook\.xml\.rels)$/i.test(name))
        return false
      bytes += originalSize
      return bytes <= maxFileBytes
    },
  })
  if (bytes > maxFileBytes) return 'tooLong'

  const sheets: { ID?: string; name?: string }[] = []
  let firstDay = defaultFirstDay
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
    // Skip charts, which can have a sheet of their own without cells.
    const content = files[paths.get(ID) ?? '']
    if (!content || tables.length >= maxSheets) continue
    const { rows, count } = readRows(content, texts, dateStyles, maxCells - cells)
    cells += count
    if (cells > maxCells) return 'tooLong'
    tables.push({ name, rows, firstDay })
  }
  if (!tables.length) throw new Error('There is no sheet')
  return tables
}

/** Built-in date formats, by their IDs. */
const isBuiltInDateFormat = (format: number) =>
  (format >= 14 && format <= 22) ||
  (format >= 27 && format <= 36) ||
  (format >= 45 && format <= 47) ||
  (format >= 50 && format <= 58)

/**
 * Whether a number format is for dates or times. Ignores text in quotes, in brackets or after a backslash, which is
 * shown literally.
 */
const isDateFormat = (code: string) => /[dmyhs]/i.test(code.replace(/"[^"]*"|\[[^\]]*\]|[\\_*]./g, ''))

/** Returns the indices of the cell styles that format numbers as dates or times. */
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
  return new Set(
    styles.flatMap((format, style) => ((formats.get(format) ?? isBuiltInDateFormat(format)) ? [style] : [])),
  )
}

/** Reads the texts of the cells. Cells refer to these by index, since many are the same. */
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

/** Returns the index of the column of a cell: "A" is 0, "AB" is 27. */
const columnOf = (reference: string) =>
  Array.from(reference.replace(/\d+$/, '')).reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1

/** Maximum number of columns, which is more than any real list has. */
const maxColumns = 500

/**
 * Maximum number of cells, including empty ones: in each of many rows, a few bytes can name a cell far to the right.
 */
const maxCells = 3_000_000

function readRows(file: Uint8Array, texts: string[], dateStyles: Set<number>, maxNewCells: number) {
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
      if (name !== 'c' || !row || at < 0 || at >= maxColumns || value === '') return
      const { cells } = row
      count += Math.max(0, at + 1 - cells.length)
      if (count > maxNewCells) return
      // Skip empty rows: there may be millions.
      if (!cells.length) rows.push(row)
      while (cells.length < at) cells.push('')
      cells[at] = valueOf()
      if (isDate) (row.dates ??= []).push(at)
    },
  })
  return { rows, count }
}
