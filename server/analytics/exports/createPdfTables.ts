import type { MetricRow } from '../../../api/analytics/calculateTable.ts'
import type { PdfOptions } from '../../../api/entries/pdf.ts'
import type { Content, TableCell } from 'pdfmake/interfaces.js'
import { fontSizeOf } from '../../core/documents/fontSize.ts'
import type { Column } from '../../entries/reports/report.ts'

export type MetricColumn = Column<MetricRow>

interface Figures {
  names: MetricColumn
  /** Groups of columns. If the table is too wide for a page, the columns of a group stay together. */
  columns: MetricColumn[][]
  rows: MetricRow[]
}

/** Padding of a cell in points, like all widths here. */
const padding = 6

/** Splits a table that is wider than the page into several. Each of them begins with the column of names. */
export function createPdfTables({ names, columns, rows }: Figures, option: PdfOptions, locale: string): Content[] {
  const point = fontSizeOf(option.fontSize?.point)
  const pageWidth = option.format === 'landscape' ? 762 : 515
  const number = new Intl.NumberFormat(locale)
  const textOf = ({ cell }: MetricColumn, row: MetricRow) => {
    const value = cell(row)
    return typeof value === 'number' ? number.format(value) : String(value ?? '-')
  }
  const widthOf = (column: MetricColumn) => {
    const texts = [...column.label.split(/\s/), ...rows.map(row => textOf(column, row))]
    return Math.max(...texts.map(({ length }) => length)) * point * 0.56 + padding
  }

  const tables: MetricColumn[][] = []
  let remainingWidth = 0
  for (const columnGroup of columns) {
    const width = columnGroup.reduce((sum, column) => sum + widthOf(column), 0)
    if (width > remainingWidth) {
      tables.push([])
      remainingWidth = 0.75 * pageWidth
    }
    tables.at(-1)!.push(...columnGroup)
    remainingWidth -= width
  }
  return tables.map((tableColumns): Content => {
    const line = (bold: boolean, write: (column: MetricColumn) => string): TableCell[] => [
      { text: write(names), bold },
      ...tableColumns.map((column): TableCell => ({ text: write(column), bold, alignment: 'right' })),
    ]
    const body = [line(true, ({ label }) => label), ...rows.map(row => line(!row.key, column => textOf(column, row)))]
    const widths = ['*', ...tableColumns.map(widthOf)]
    return { table: { headerRows: 1, widths, body }, layout: 'rows', margin: [0, 0, 0, 16] }
  })
}
