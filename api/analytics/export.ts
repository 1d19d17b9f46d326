import type { StatTableName } from './columns.ts'
import type { TableSettings } from './tableSettings.ts'

/** POST analytics/export/data and, with the options of a `PdfRequest`, analytics/export/pdf */
export interface TableExportRequest {
  /** Settings of the table. Its keys, formulas and headings follow from its name. */
  reportParams: TableSettings & { table: StatTableName; byPerson?: boolean }
  /** The `uniqueId` of each column to export. */
  reportColumns: number[]
}
