import { formatDay, type Day } from '../../../api/time/days.ts'
import writeExcelFile from 'write-excel-file/node'

/** Content of a table cell. The UTC fields of a `Date` contain the local time that the reader sees. */
export type Cell = string | number | Date | { day: Day | null } | null

export interface SheetSettings {
  format: 'csv' | 'xlsx'
  /** The reader's locale, for numbers. */
  locale: string
  columns: { label: string; width?: number }[]
  /** A sentence above the header. */
  remark?: string
  /** Whether to return the content for the app, which creates the file itself: XLSX as base64, CSV in a JSON field. */
  asAnswer?: boolean
}

/** Escapes texts that a spreadsheet program would run as a formula. */
const escapeFormula = (text: string) => (/^[=+\-@＝＋－＠\t\r\n]/.test(text) ? `'${text}` : text)

/** Removes characters that XLSX files can't contain. */
// eslint-disable-next-line no-control-regex
const removeControlCharacters = (text: string) => text.replace(/[\x00-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g, '')

/**
 * Formats rows as CSV. In languages with a decimal comma, semicolons separate the fields, as spreadsheet programs
 * expect there.
 */
function toCsv({ columns, locale, remark }: SheetSettings, rows: Cell[][]): string {
  const number = new Intl.NumberFormat(locale, { useGrouping: false })
  const separator = number.format(0.5).includes(',') ? ';' : ','
  function field(cell: Cell): string {
    if (cell === null) return ''
    if (typeof cell === 'number') return number.format(cell)
    if (typeof cell === 'object' && 'day' in cell) return cell.day === null ? '' : `"${formatDay(cell.day)}"`
    // Every spreadsheet program reads "2026-12-24 18:00" as a time, in any locale.
    const text =
      cell instanceof Date
        ? cell.toISOString().slice(0, 16).replace('T', ' ')
        : escapeFormula(removeControlCharacters(cell))
    return `"${text.replaceAll('"', '""')}"`
  }
  const header = columns.map(({ label }) => label)
  const headerRows = remark ? [[remark], header] : [header]
  return [...headerRows, ...rows].map(row => row.map(field).join(separator)).join('\r\n')
}

const maxCellLength = 32_000

async function toXlsx({ columns, remark }: SheetSettings, rows: Cell[][]): Promise<Buffer> {
  const cellOf = (cell: Cell) => {
    if (cell === null) return null
    if (cell instanceof Date) return { type: Date, value: cell, format: 'yyyy-mm-dd hh:mm' }
    if (typeof cell === 'number') return { type: Number, value: cell }
    if (typeof cell === 'object') {
      return cell.day === null ? null : { type: Date, value: new Date(formatDay(cell.day)), format: 'yyyy-mm-dd' }
    }
    return { type: String, value: removeControlCharacters(cell).slice(0, maxCellLength), wrap: true }
  }
  const header = columns.map(({ label }) => ({ type: String, value: label, fontWeight: 'bold' as const }))
  const remarkRows = remark ? [[{ type: String, value: removeControlCharacters(remark) }]] : []
  const sheet = await writeExcelFile([...remarkRows, header, ...rows.map(row => row.map(cellOf))], {
    columns: columns.map(({ width = 16 }) => ({ width })),
    stickyRowsCount: remarkRows.length + 1,
  }).toBuffer()
  return Buffer.from(sheet)
}

export async function makeSheet(settings: SheetSettings, rows: Cell[][]): Promise<Buffer> {
  if (settings.format === 'csv') {
    const csv = toCsv(settings, rows)
    // Without the byte order mark, spreadsheet programs misread umlauts.
    return Buffer.from(settings.asAnswer ? JSON.stringify({ success: true, csv }) : `\uFEFF${csv}`)
  }
  const file = await toXlsx(settings, rows)
  return settings.asAnswer ? Buffer.from(file.toString('base64')) : file
}
