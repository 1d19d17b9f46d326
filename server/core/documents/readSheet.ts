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
  const filledTables = tables.map(table => ({ ...table, rows: table.rows.filter(isFilledRow) }))
  return exceedsLimits(filledTables, limits) ? 'tooLong' : filledTables
}

const isFilledRow = ({ cells }: ReadRow) => cells.some(cell => String(cell).trim())

function exceedsLimits(tables: ReadTable[], limits: Limits): boolean {
  let rowCount = 0
  let characterCount = 0
  for (const { rows } of tables) {
    rowCount += rows.length
    for (const { cells } of rows) {
      for (const cell of cells) characterCount += String(cell).length
    }
  }
  return rowCount > limits.rows || characterCount > limits.signs
}

/** Reads only the first sheet. */
export async function readSheet(path: string, limits: Limits, ...languages: string[]): Promise<ReadTable | ReadError> {
  const tables = await readSheets(path, limits, { languages, maxSheets: 1 })
  return typeof tables === 'string' ? tables : tables[0]!
}

const isZip = (file: Buffer) => file.subarray(0, 4).equals(Buffer.from('PK\x03\x04', 'latin1'))

function readText(file: Buffer, languages: string[] = []): ReadTable {
  const unicodeText = decodeUnicode(file)
  const text = unicodeText ?? new TextDecoder(legacyCharset(...languages)).decode(file)
  if (text.includes('\0')) throw new Error('This is no text')
  const table: ReadTable = { rows: readCsv(text), firstDay: defaultFirstDay }
  if (unicodeText === undefined) table.isLegacyCharset = true
  return table
}

/**
 * Returns the most frequent separator in the first line that has one: there may be a title above. Quoted text is
 * ignored.
 */
function separatorOf(text: string): string {
  const beginning = text.slice(0, 10_000).replace(/"(?:[^"]|"")*"/g, '')
  const headLine = /^.*[;,\t].*$/m.exec(beginning)?.[0] ?? ''
  const count = (separator: string) => headLine.split(separator).length
  const separators = [';', ',', '\t'].sort((a, b) => count(b) - count(a))
  return separators[0]!
}

function readCsv(text: string): ReadRow[] {
  const separator = separatorOf(text)
  const rows: ReadRow[] = []
  let cells: string[] = []
  // A field may begin with a quoted text, which can contain separators and line breaks. It ends with a separator or the
  // end of the line.
  const field = new RegExp(`(?:"([^"]*(?:""[^"]*)*)"|)([^${separator}\\r\\n]*)(${separator}|\\r\\n|\\n|\\r|$)`, 'y')
  while (field.lastIndex < text.length) {
    const [, quotedText = '', plainText = '', end] = field.exec(text)!
    cells.push(unescapeFormula(quotedText.replaceAll('""', '"') + plainText))
    const isLineContinued = end === separator && field.lastIndex < text.length
    if (isLineContinued) continue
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

/** The files in an XLSX archive that contain sheets, texts and date formats. */
const neededFile = /^xl\/((workbook|sharedStrings|styles|worksheets\/[^/]+)\.xml|_rels\/workbook\.xml\.rels)$/i

function readXlsx(archive: Buffer, maxSheets = Infinity): ReadTable[] | 'tooLong' {
  const files = unpack(archive)
  if (files === 'tooLong') return files

  const { sheets, firstDay } = readWorkbook(files['xl/workbook.xml'])
  const sheetPaths = readPaths(files['xl/_rels/workbook.xml.rels'])
  const texts = readTexts(files['xl/sharedStrings.xml'])
  const dateStyles = readDateStyles(files['xl/styles.xml'])
  const tables: ReadTable[] = []
  let remainingCells = maxCells
  for (const { ID = '', name } of sheets) {
    // Skip charts, which can have a sheet of their own without cells.
    const content = files[sheetPaths.get(ID) ?? '']
    if (!content || tables.length >= maxSheets) continue
    const { rows, cellCount } = readRows(content, texts, dateStyles, remainingCells)
    if (cellCount > remainingCells) return 'tooLong'
    remainingCells -= cellCount
    tables.push({ name, rows, firstDay })
  }
  if (!tables.length) throw new Error('There is no sheet')
  return tables
}

/** Unpacks the needed files of an XLSX archive, by path. */
function unpack(archive: Buffer): Record<string, Uint8Array> | 'tooLong' {
  let bytes = 0
  const files = unzipSync(archive, {
    filter({ name, originalSize }) {
      if (!neededFile.test(name)) return false
      bytes += originalSize
      return bytes <= maxFileBytes
    },
  })
  return bytes > maxFileBytes ? 'tooLong' : files
}

/** Returns the visible sheets of a workbook, and the day from which it counts dates. */
function readWorkbook(file?: Uint8Array) {
  const sheets: { ID?: string; name?: string }[] = []
  let firstDay = defaultFirstDay
  readXml(file, {
    open(name, attributes) {
      if (name === 'workbookPr' && /^(1|true)$/.test(attributes.date1904 ?? '')) firstDay = firstDayOf1904
      if (name !== 'sheet' || attributes.state?.toLowerCase().includes('hidden')) return
      const [, ID] = Object.entries(attributes).find(([key]) => key.endsWith(':id')) ?? []
      sheets.push({ ID, name: attributes.name })
    },
  })
  return { sheets, firstDay }
}

/** Returns the paths of the sheets in the archive, by their IDs. */
function readPaths(file?: Uint8Array): Map<string, string> {
  const paths = new Map<string, string>()
  readXml(file, {
    open(name, { Id = '', Target = '' }) {
      if (name === 'Relationship') paths.set(Id, Target.startsWith('/') ? Target.slice(1) : `xl/${Target}`)
    },
  })
  return paths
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
  /** Whether each format of this file is for dates, by its ID. */
  const ownFormats = new Map<number, boolean>()
  /** The ID of the number format of each cell style. */
  const formatIDs: number[] = []
  let isCellStyle = false
  readXml(file, {
    open(name, { numFmtId, formatCode = '' }) {
      if (name === 'numFmt') ownFormats.set(Number(numFmtId), isDateFormat(formatCode))
      if (name === 'cellXfs') isCellStyle = true
      if (name === 'xf' && isCellStyle) formatIDs.push(Number(numFmtId))
    },
    close(name) {
      if (name === 'cellXfs') isCellStyle = false
    },
  })
  const dateStyles = new Set<number>()
  for (const [style, formatID] of formatIDs.entries()) {
    const isForDates = ownFormats.get(formatID) ?? isBuiltInDateFormat(formatID)
    if (isForDates) dateStyles.add(style)
  }
  return dateStyles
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
function columnOf(reference: string): number {
  const letters = reference.replace(/\d+$/, '')
  let columnNumber = 0
  for (const letter of letters) columnNumber = columnNumber * 26 + letter.charCodeAt(0) - 64
  return columnNumber - 1
}

/** Maximum number of columns, which is more than any real list has. */
const maxColumns = 500

/**
 * Maximum number of cells, including empty ones: in each of many rows, a few bytes can name a cell far to the right.
 */
const maxCells = 3_000_000

/** Cells without a type contain a number. */
const isNumberType = (type: string) => type === '' || type === 'n'

/** Converts the text of a cell. `type` is from the file: "s" means the index of a text, "e" an error. */
function toCellValue(type: string, value: string, texts: string[]): ReadCell {
  if (type === 's') return texts[Number(value)] ?? ''
  if (type === 'e') return ''
  return isNumberType(type) ? Number(value) : value
}

/**
 * Reads the rows of a sheet. If there are more than `maxCount` cells, the rest is left out, but counted.
 *
 * A row is such as `<row r="3"><c r="B3" t="s" s="2"><v>14</v></c></row>`: `r` is the position, `t` the type of the
 * value, and `s` its style, which tells dates from numbers.
 */
function readRows(file: Uint8Array, texts: string[], dateStyles: Set<number>, maxCount: number) {
  const rows: ReadRow[] = []
  let cellCount = 0
  let row: ReadRow | undefined
  // The cell that is being read.
  let column = -1
  let type = ''
  let isDate = false
  let value = ''
  let isValue = false
  readXml(file, {
    open(name, { r: reference, t = '', s: style = 0 }) {
      if (name === 'row') {
        row = { line: Number(reference) || (row?.line ?? 0) + 1, cells: [] }
        column = -1
      } else if (name === 'c') {
        column = reference ? columnOf(reference) : column + 1
        type = t
        isDate = type === 'd' || (isNumberType(type) && dateStyles.has(Number(style)))
        value = ''
      }
      isValue = name === 'v' || name === 't'
    },
    text(text) {
      if (isValue) value += text
    },
    close(name) {
      isValue = false
      const hasValue = name === 'c' && value !== ''
      if (!hasValue || !row || column < 0 || column >= maxColumns) return
      const { cells } = row
      const newCellCount = column + 1 - cells.length
      cellCount += Math.max(0, newCellCount)
      if (cellCount > maxCount) return
      // Skip empty rows: there may be millions.
      if (!cells.length) rows.push(row)
      while (cells.length < column) cells.push('')
      cells[column] = toCellValue(type, value, texts)
      if (isDate) (row.dates ??= []).push(column)
    },
  })
  return { rows, cellCount }
}
