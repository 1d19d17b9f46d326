import type { Id } from '../../../api/common.ts'
import type { TmToolRecord } from '../../../api/org/directory.ts'
import { columnsOf } from '../../../api/analytics/tableColumns.ts'
import type { TableExportRequest } from '../../../api/analytics/export.ts'
import { headingsOf, headingText } from '../../../api/analytics/headings.ts'
import type { AnalyticsTool } from '../../../api/analytics/statistics.ts'
import { translateDefaultNames } from '../../../api/texts/defaultNames.ts'
import type { Module } from '../../core/org/rights.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import type { Texts } from '../../core/texts.ts'
import type { DateSpan, PdfReport, ReportContext, Report, TableReport } from '../../entries/reports/report.ts'
import { metricSheetReport, metricPdfReport } from '../exports/metricsExport.ts'

/** A module or custom tool with its own reports. */
interface Area {
  tool: AnalyticsTool
  /** The type of its entries in the keys of metrics. */
  type: string
  group: string
  accessedType: string
  caption(texts: Texts): string
}

interface Asked extends DateSpan {
  reportColumns: Id[]
}

const table = 'createDoneTableModule'

/**
 * Returns the reports on how many entries of a module were created and done, and how long that took: a spreadsheet and
 * a PDF.
 */
function reportsOf({ tool, type, accessedType, ...area }: Area): Report[] {
  const columns = columnsOf(table, { type }).filter(({ isComparable }) => isComparable !== 'combined')
  const day = stringSchema(10, 1)
  const report = {
    ...area,
    // The type `Module` doesn't include the modules of custom tools.
    accessedType: accessedType as Module,
    asked: objectSchema({
      fromDate: day,
      toDate: day,
      reportColumns: { type: 'array', items: idSchema, minItems: 1, maxItems: columns.length },
    }),
    columns: ({ texts }: ReportContext) => ({
      name: 'reportColumns' as const,
      options: headingsOf(columns, texts).map((heading, at) => ({
        value: columns[at]!.uniqueId,
        label: headingText(heading),
      })),
    }),
    scheduledParameters: (
      { reportColumns = columns.map(({ uniqueId }) => uniqueId) }: Partial<Asked>,
      days: DateSpan,
    ): Asked => ({
      ...days,
      reportColumns,
    }),
  }
  const exportRequest = (
    { quorlID }: ReportContext,
    { fromDate, toDate, reportColumns }: Asked,
  ): TableExportRequest => ({
    reportParams: { table, selectedTool: tool, type, quorlIds: [quorlID], startDate: fromDate, endDate: toDate },
    reportColumns: reportColumns.map(Number),
  })
  const tableReport: TableReport<Asked> = {
    ...report,
    type: `${tool}Export`,
    table: (reader, params) => metricSheetReport.table(reader, exportRequest(reader, params)),
  }
  const pdfReport: PdfReport<Asked> = {
    ...report,
    type: `${tool}PDF`,
    content: (reader, params) => metricPdfReport.content(reader, { ...params, ...exportRequest(reader, params) }),
  }
  return [tableReport, pdfReport]
}

export const builtInReports: Report[] = [
  ...reportsOf({
    tool: 'repairTool',
    type: 'REPAIR',
    group: 'engineering',
    accessedType: 'repair',
    caption: ({ t }) => t('Repairs', 'repairs'),
  }),
  ...reportsOf({
    tool: 'guestRequest',
    type: 'GUEST',
    group: 'guest',
    accessedType: 'guest',
    caption: ({ t }) => t('Guest requests', 'guestRequests'),
  }),
]

export const reportsOfTool = ({ key, name, titleListing, accessedType = '', v2_tasks_type }: TmToolRecord): Report[] =>
  reportsOf({
    tool: key,
    type: v2_tasks_type,
    group: key,
    accessedType,
    caption: texts => translateDefaultNames(texts, titleListing || name),
  })
