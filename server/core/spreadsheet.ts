import writeExcelFile from 'write-excel-file/node'
import type { Texts } from './texts.ts'

/** Dates are clock times: what the reader shall see, written as if it were UTC. */
export type Cell = string | number | Date | null

export interface Sheet {
  columns: { label: string; width?: number }[]
  rows: Cell[][]
}

/** A program that opens the file must not take a text for a formula. */
const defused = (text: string) => (/^[=+\-@\t\r]/.test(text) ? `'${text}` : text)

/** Signs that no table can hold. */
// eslint-disable-next-line no-control-regex
const clean = (text: string) => text.replace(/[\x00-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g, '')

function csvField(cell: Cell, { locale }: Texts): string {
  if (cell === null) return ''
  if (typeof cell === 'number') return cell.toLocaleString(locale, { useGrouping: false })
  // Every spreadsheet takes "2026-12-24 18:00" for a time, wherever it is.
  const text = cell instanceof Date ? cell.toISOString().slice(0, 16).replace('T', ' ') : defused(clean(cell))
  return `"${text.replaceAll('"', '""')}"`
}

/** Where a comma stands in numbers, spreadsheets expect semicolons between fields. */
export function toCsv({ columns, rows }: Sheet, texts: Texts): string {
  const separator = (0.5).toLocaleString(texts.locale).includes(',') ? ';' : ','
  return [columns.map(({ label }) => label), ...rows]
    .map(row => row.map(cell => csvField(cell, texts)).join(separator))
    .join('\r\n')
}

const longestCell = 32_000

export async function toXlsx({ columns, rows }: Sheet): Promise<Buffer> {
  const cellOf = (cell: Cell) => {
    if (cell === null) return null
    if (cell instanceof Date) return { type: Date, value: cell, format: 'yyyy-mm-dd hh:mm' }
    if (typeof cell === 'number') return { type: Number, value: cell }
    return { type: String, value: clean(cell).slice(0, longestCell), wrap: true }
  }
  const header = columns.map(({ label }) => ({ type: String, value: label, fontWeight: 'bold' as const }))
  const sheet = await writeExcelFile([header, ...rows.map(row => row.map(cellOf))], {
    columns: columns.map(({ width = 16 }) => ({ width })),
    stickyRowsCount: 1,
  }).toBuffer()
  return Buffer.from(sheet)
}
