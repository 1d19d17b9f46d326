import type { FigureRow } from '../../../api/analytics/calculateTable.ts'
import type { PdfOptions } from '../../../api/entries/pdf.ts'
import type { Content, TableCell } from 'pdfmake/interfaces.js'
import { fontSizeOf } from '../../core/paper/fontSize.ts'
import type { Column } from '../../entries/reports/report.ts'

export type FigureColumn = Column<FigureRow>

interface Figures {
  names: FigureColumn
  /** What stands in one of them is not parted. */
  columns: FigureColumn[][]
  rows: FigureRow[]
}

/** In points, as all widths here. */
const padding = 6

/** What is wider than the page goes on in further tables, each with the names in front. */
export function tablesOnPaper({ names, columns, rows }: Figures, option: PdfOptions, locale: string): Content[] {
  const point = fontSizeOf(option.fontSize?.point)
  const pageWidth = option.format === 'landscape' ? 762 : 515
  const number = new Intl.NumberFormat(locale)
  const textOf = ({ cell }: FigureColumn, row: FigureRow) => {
    const value = cell(row)
    return typeof value === 'number' ? number.format(value) : String(value ?? '-')
  }
  const widthOf = (column: FigureColumn) => {
    const words = [...column.label.split(/\s/), ...rows.map(row => textOf(column, row))]
    return Math.max(...words.map(({ length }) => length)) * point * 0.56 + padding
  }

  const tables: FigureColumn[][] = []
  let room = 0
  for (const together of columns) {
    const width = together.reduce((sum, column) => sum + widthOf(column), 0)
    if (width > room) {
      tables.push([])
      room = 0.75 * pageWidth
    }
    tables.at(-1)!.push(...together)
    room -= width
  }
  return tables.map((figures): Content => {
    const line = (bold: boolean, write: (column: FigureColumn) => string): TableCell[] => [
      { text: write(names), bold },
      ...figures.map((column): TableCell => ({ text: write(column), bold, alignment: 'right' })),
    ]
    const body = [line(true, ({ label }) => label), ...rows.map(row => line(!row.key, column => textOf(column, row)))]
    const widths = ['*', ...figures.map(widthOf)]
    return { table: { headerRows: 1, widths, body }, layout: 'rows', margin: [0, 0, 0, 16] }
  })
}
