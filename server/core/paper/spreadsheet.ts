import { writeDay, type Day } from '../../../api/time/days.ts'
import writeExcelFile from 'write-excel-file/node'

/** Dates are clock times: what the reader shall see, written as if it were UTC. */
export type Cell = string | number | Date | { day: Day | null } | null

export interface SheetForm {
  format: 'csv' | 'xlsx'
  /** Of the reader: how numbers are written. */
  locale: string
  columns: { label: string; width?: number }[]
  /** A sentence above the head. */
  remark?: string
  /** As it travels to the app, which makes the file of it: a table as base64, a text in its field. */
  asAnswer?: boolean
}

/** A program that opens the file must not take a text for a formula. */
const defused = (text: string) => (/^[=+\-@＝＋－＠\t\r\n]/.test(text) ? `'${text}` : text)

/** Signs that no table can hold. */
// eslint-disable-next-line no-control-regex
const clean = (text: string) => text.replace(/[\x00-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g, '')

/** Where a comma stands in numbers, spreadsheets expect semicolons between fields. */
function toCsv({ columns, locale, remark }: SheetForm, rows: Cell[][]): string {
  const number = new Intl.NumberFormat(locale, { useGrouping: false })
  const separator = number.format(0.5).includes(',') ? ';' : ','
  function field(cell: Cell): string {
    if (cell === null) return ''
    if (typeof cell === 'number') return number.format(cell)
    if (typeof cell === 'object' && 'day' in cell) return cell.day === null ? '' : `"${writeDay(cell.day)}"`
    // Every spreadsheet takes "2026-12-24 18:00" for a time, wherever it is.
    const text = cell instanceof Date ? cell.toISOString().slice(0, 16).replace('T', ' ') : defused(clean(cell))
    return `"${text.replaceAll('"', '""')}"`
  }
  const above = remark ? [[remark]] : []
  return [...above, columns.map(({ label }) => label), ...rows].map(row => row.map(field).join(separator)).join('\r\n')
}

const longestCell = 32_000

async function toXlsx({ columns, remark }: SheetForm, rows: Cell[][]): Promise<Buffer> {
  const cellOf = (cell: Cell) => {
    if (cell === null) return null
    if (cell instanceof Date) return { type: Date, value: cell, format: 'yyyy-mm-dd hh:mm' }
    if (typeof cell === 'number') return { type: Number, value: cell }
    if (typeof cell === 'object') {
      return cell.day === null ? null : { type: Date, value: new Date(writeDay(cell.day)), format: 'yyyy-mm-dd' }
    }
    return { type: String, value: clean(cell).slice(0, longestCell), wrap: true }
  }
  const header = columns.map(({ label }) => ({ type: String, value: label, fontWeight: 'bold' as const }))
  const above = remark ? [[{ type: String, value: clean(remark) }]] : []
  const sheet = await writeExcelFile([...above, header, ...rows.map(row => row.map(cellOf))], {
    columns: columns.map(({ width = 16 }) => ({ width })),
    stickyRowsCount: above.length + 1,
  }).toBuffer()
  return Buffer.from(sheet)
}

export async function makeSheet(form: SheetForm, rows: Cell[][]): Promise<Buffer> {
  if (form.format === 'csv') {
    const csv = toCsv(form, rows)
    // Without the mark in front, spreadsheets take umlauts for something else.
    return Buffer.from(form.asAnswer ? JSON.stringify({ success: true, csv }) : `\uFEFF${csv}`)
  }
  const file = await toXlsx(form, rows)
  return form.asAnswer ? Buffer.from(file.toString('base64')) : file
}
