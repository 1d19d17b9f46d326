import type { StatTableName } from './columns.ts'
import type { TableSettings } from './tableSettings.ts'

/** POST analytics/export/data and, with the options of a `PdfRequest`, analytics/export/pdf */
export interface TableExportRequest {
  /** Keys, formulas and headings follow from the name of the table. */
  reportParams: TableSettings & { table: StatTableName; byPerson?: boolean }
  /** The `uniqueId` of each column. */
  reportColumns: number[]
}
