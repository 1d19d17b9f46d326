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
  rightModule: string
  caption(texts: Texts): string
}

interface ReportParams extends DateSpan {
  reportColumns: Id[]
}

const table = 'createDoneTableModule'

/**
 * Returns the reports on how many entries of a module were created and done, and how long that took: a spreadsheet and
 * a PDF.
 */
function reportsOf(area: Area): Report[] {
  const { tool } = area
  const description = describeReport(area)
  const tableReport: TableReport<ReportParams> = {
    ...description,
    type: `${tool}Export`,
    table: (reader, params) => metricSheetReport.table(reader, exportRequest(area, reader.quorlID, params)),
  }
  const pdfReport: PdfReport<ReportParams> = {
    ...description,
    type: `${tool}PDF`,
    content(reader, params) {
      const request = { ...params, ...exportRequest(area, reader.quorlID, params) }
      return metricPdfReport.content(reader, request)
    },
  }
  return [tableReport, pdfReport]
}

/** Returns what the spreadsheet and the PDF have in common. */
function describeReport({ type, group, rightModule, caption }: Area) {
  // The report has no comparison, so leave out the columns that combine two periods.
  const columns = columnsOf(table, { type }).filter(({ isComparable }) => isComparable !== 'combined')
  const columnIDs = columns.map(({ uniqueId }) => uniqueId)
  const day = stringSchema(10, 1)
  return {
    group,
    caption,
    // The type `Module` doesn't include the modules of custom tools.
    rightModule: rightModule as Module,
    parameterSchema: objectSchema({
      fromDate: day,
      toDate: day,
      reportColumns: { type: 'array', items: idSchema, minItems: 1, maxItems: columns.length },
    }),
    columns({ texts }: ReportContext) {
      const headings = headingsOf(columns, texts)
      const options = headings.map((heading, index) => ({ value: columnIDs[index]!, label: headingText(heading) }))
      return { name: 'reportColumns' as const, options }
    },
    scheduledParameters: ({ reportColumns = columnIDs }: Partial<ReportParams>, days: DateSpan): ReportParams => ({
      ...days,
      reportColumns,
    }),
  }
}

/** Converts the parameters of these reports to a request for the same table in analytics. */
const exportRequest = (
  { tool, type }: Area,
  quorlID: number,
  { fromDate, toDate, reportColumns }: ReportParams,
): TableExportRequest => ({
  reportParams: { table, selectedTool: tool, type, quorlIds: [quorlID], startDate: fromDate, endDate: toDate },
  reportColumns: reportColumns.map(Number),
})

export const builtInReports: Report[] = [
  ...reportsOf({
    tool: 'repairTool',
    type: 'REPAIR',
    group: 'engineering',
    rightModule: 'repair',
    caption: ({ t }) => t('Repairs', 'repairs'),
  }),
  ...reportsOf({
    tool: 'guestRequest',
    type: 'GUEST',
    group: 'guest',
    rightModule: 'guest',
    caption: ({ t }) => t('Guest requests', 'guestRequests'),
  }),
]

export const reportsOfTool = ({ key, name, titleListing, accessedType = '', v2_tasks_type }: TmToolRecord): Report[] =>
  reportsOf({
    tool: key,
    type: v2_tasks_type,
    group: key,
    rightModule: accessedType,
    caption: texts => translateDefaultNames(texts, titleListing || name),
  })
