import type { StatTableName } from './columns.ts'
import type { TableSettings } from './tableSettings.ts'

/** POST analytics/export/data and, with what is said of the paper, analytics/export/pdf */
export interface FigureExportRequest {
  /** Keys, formulas and headings follow from the table's name. */
  reportParams: TableSettings & { table: StatTableName; byPerson?: boolean }
  /** The numbers of its columns. */
  reportColumns: number[]
}
