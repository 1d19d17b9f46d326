import type { MetricRow } from '../../../api/analytics/calculateTable.ts'
import type { PdfOptions } from '../../../api/entries/pdf.ts'
import type { Content, TableCell } from 'pdfmake/interfaces.js'
import { fontSizeOf } from '../../core/documents/fontSize.ts'
import type { Column } from '../../entries/reports/report.ts'

export type MetricColumn = Column<MetricRow>

interface TableContent {
  /** The first column, with the names of the rows. */
  names: MetricColumn
  /** Groups of columns. If the table is too wide for a page, the columns of a group stay together. */
  columns: MetricColumn[][]
  rows: MetricRow[]
}

/** Padding of a cell in points, like all widths here. */
const padding = 6
/** Average width of a character, as part of the font size. */
const characterWidth = 0.56

/** Splits a table that is wider than the page into several. Each of them begins with the column of names. */
export function createPdfTables(content: TableContent, option: PdfOptions, locale: string): Content[] {
  const { names, columns, rows } = content
  const fontSize = fontSizeOf(option.fontSize?.point)
  const pageWidth = option.format === 'landscape' ? 762 : 515
  const numberFormat = new Intl.NumberFormat(locale)
  function textOf({ cell }: MetricColumn, row: MetricRow): string {
    const value = cell(row)
    return typeof value === 'number' ? numberFormat.format(value) : String(value ?? '-')
  }
  function widthOf(column: MetricColumn): number {
    // Labels can be broken between words, but cells can't.
    const texts = [...column.label.split(/\s/), ...rows.map(row => textOf(column, row))]
    const maxLength = Math.max(...texts.map(({ length }) => length))
    return maxLength * fontSize * characterWidth + padding
  }

  const columnsByTable: MetricColumn[][] = []
  let remainingWidth = 0
  for (const columnGroup of columns) {
    const groupWidth = columnGroup.reduce((sum, column) => sum + widthOf(column), 0)
    if (groupWidth > remainingWidth) {
      columnsByTable.push([])
      // The names get the rest of the page.
      remainingWidth = 0.75 * pageWidth
    }
    columnsByTable.at(-1)!.push(...columnGroup)
    remainingWidth -= groupWidth
  }

  return columnsByTable.map((tableColumns): Content => {
    const allColumns = [names, ...tableColumns]
    const labels = allColumns.map(({ label }) => label)
    const body = [cellsOf(labels, { bold: true })]
    for (const row of rows) {
      // The total has no key.
      const isTotal = !row.key
      const texts = allColumns.map(column => textOf(column, row))
      body.push(cellsOf(texts, { bold: isTotal }))
    }
    const widths = ['*', ...tableColumns.map(widthOf)]
    return { table: { headerRows: 1, widths, body }, layout: 'rows', margin: [0, 0, 0, 16] }
  })
}

/** Formats a row of a table: numbers are aligned to the right, and the name in the first cell isn't. */
const cellsOf = ([name = '', ...values]: string[], { bold }: { bold: boolean }): TableCell[] => [
  { text: name, bold },
  ...values.map((text): TableCell => ({ text, bold, alignment: 'right' })),
]
