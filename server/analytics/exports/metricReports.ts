import type { TmToolRecord } from '../../../api/org/directory.ts'
import type { StatColumn } from '../../../api/analytics/columns.ts'
import { columnsOf } from '../../../api/analytics/tableColumns.ts'
import type { TableExportRequest } from '../../../api/analytics/export.ts'
import { headingsOf, headingText } from '../../../api/analytics/headings.ts'
import { rightToReport } from '../../../api/analytics/analysableTools.ts'
import { tableReportType, type ScheduledTable } from '../../../api/analytics/reportTypes.ts'
import type { TableSettings } from '../../../api/analytics/tableSettings.ts'
import type { ReportFilterDefinition } from '../../../api/entries/reports.ts'
import type { FastifyInstance } from 'fastify'
import type { Module } from '../../core/org/rights.ts'
import type { Texts } from '../../core/texts.ts'
import { filterByChoice } from '../../entries/reports/filters.ts'
import type { DateSpan, PdfReport, Report, ReportContext, TableReport } from '../../entries/reports/report.ts'
import { datesOfReport } from './datesOfReport.ts'
import { metricSheetReport, metricPdfReport } from './metricsExport.ts'
import { accessibleHotels, accessiblePart } from './accessiblePart.ts'
import { labelsOf } from './loadTableData.ts'
import { builtInTools, customTool, tableName, type SchedulableTool } from './schedulableTools.ts'

/**
 * The settings that a schedule stores for a table: its parameters when it was scheduled, and the type of comparison.
 */
interface StoredTable {
  exportParams?: Partial<TableSettings>
  durationCompare?: string
}
type TableParams = TableExportRequest & StoredTable

/**
 * Returns the filter that selects a comparison for a scheduled table. "Other days" is offered only if dates were
 * selected when the table was scheduled.
 */
function comparisonFilter(
  { texts: { t } }: ReportContext,
  { exportParams = {} }: StoredTable,
): Record<string, ReportFilterDefinition> {
  if (exportParams.areaCompare) return {}
  const options = [
    { value: 'weekBefore', label: t('The days before', 'statistic') },
    { value: 'yearBefore', label: t('The year before', 'statistic') },
  ]
  if (exportParams.startDateCompare) options.push({ value: 'custom', label: t('Other days', 'statistic') })
  return { durationCompare: filterByChoice(t('Compare with', 'statistic'), options, t('Nothing', 'statistic')) }
}

/** Returns the reports for all tables of a tool, each as a spreadsheet and as a PDF. */
const reportsOf = (tool: SchedulableTool, customRecord?: TmToolRecord): Report[] =>
  tool.tables.flatMap(table => {
    const description = describeReport(tool, table, customRecord)
    const tableReport: TableReport<TableParams> = {
      ...metricSheetReport,
      ...description,
      type: tableReportType(tool.key, table, false),
      table: (reader, params) => metricSheetReport.table(reader, limitToAccess(reader, params)),
    }
    const pdfReport: PdfReport<TableParams> = {
      ...metricPdfReport,
      ...description,
      type: tableReportType(tool.key, table, true),
      content: (reader, params) => metricPdfReport.content(reader, limitToAccess(reader, params)),
    }
    return [tableReport, pdfReport]
  })

/** Leaves out the hotels whose metrics the creator of the report may no longer see. */
const limitToAccess = <Params extends TableParams>(reader: ReportContext, params: Params): Params => ({
  ...params,
  reportParams: accessiblePart(reader, params.reportParams),
})

/** Returns what the spreadsheet and the PDF of a table have in common. */
function describeReport(
  { key, type, name, group }: SchedulableTool,
  table: ScheduledTable,
  customRecord: TmToolRecord | undefined,
) {
  const { module, action } = rightToReport(key, customRecord)
  const fixedParams = { table, type, selectedTool: key }
  // Users and devices are counted as of today.
  const hasDays = key !== 'member'
  const isComparable = hasDays && table !== 'taskCompletionTableModule'
  return {
    caption: (texts: Texts) => [...new Set([name(texts), tableName(table, texts)])].join(' – '),
    group,
    rightModule: module as Module,
    rightAction: action,
    coveredPeriod: hasDays ? 'any' : 'none',
    scheduledParameters(
      { exportParams = {}, durationCompare, reportColumns = defaultColumnIDs(table), ...params }: TableParams,
      days: DateSpan,
    ) {
      // The fixed parameters and the dates replace those that were stored with the schedule.
      const dates = datesOfReport(days, exportParams, durationCompare)
      const reportParams = { quorlIds: [], ...exportParams, ...dates, ...fixedParams }
      return { ...params, reportColumns, reportParams }
    },
    filters: (reader: ReportContext, params: StoredTable) => (isComparable ? comparisonFilter(reader, params) : {}),
    columns(reader: ReportContext, { exportParams = {} }: StoredTable) {
      const params = { quorlIds: [], startDate: '', endDate: '', ...exportParams, ...fixedParams }
      const labels = labelsOf(reader.server.db, table, accessibleHotels(reader, params))
      const hasComparison = Boolean(exportParams.startDateCompare)
      const columns = columnsOf(table, { ...params, labels }).filter(column => hasComparison || !isCombined(column))
      const headings = headingsOf(columns, reader.texts)
      const options = columns.map(({ uniqueId }, index) => ({
        value: uniqueId,
        label: headingText(headings[index]!),
      }))
      return { name: 'reportColumns' as const, options }
    },
    quorls: (reader: ReportContext, { reportParams }: TableParams) => accessibleHotels(reader, reportParams),
    includesAllHotels: true,
  } as const satisfies Partial<TableReport<TableParams>>
}

/** Whether a column only exists in comparisons, since it combines the values of both periods. */
const isCombined = ({ isComparable }: StatColumn) => isComparable === 'combined'

const defaultColumnIDs = (table: ScheduledTable): number[] =>
  columnsOf(table)
    .filter(column => !isCombined(column))
    .map(({ uniqueId }) => uniqueId)

/** Registers the tables of analytics as reports that users can schedule. */
export function registerMetricReports(app: FastifyInstance) {
  const reports = builtInTools.flatMap(tool => reportsOf(tool))
  for (const report of reports) app.reports.set(report.type, report)
}

/** Returns the reports of a custom tool. */
export const metricReportsOf = (tool: TmToolRecord): Report[] => reportsOf(customTool(tool), tool)
