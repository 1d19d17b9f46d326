import type { TmToolRecord } from '../../../api/org/directory.ts'
import type { StatColumn } from '../../../api/analytics/columns.ts'
import { columnsOf } from '../../../api/analytics/tableColumns.ts'
import type { TableExportRequest } from '../../../api/analytics/export.ts'
import { headingsOf, headingText } from '../../../api/analytics/headings.ts'
import { rightToReport } from '../../../api/analytics/analysableTools.ts'
import { tableReportType, type ScheduledTable } from '../../../api/analytics/reportTypes.ts'
import type { AnalyticsTool } from '../../../api/analytics/statistics.ts'
import type { TableSettings } from '../../../api/analytics/tableSettings.ts'
import type { ReportColumns, ReportFilterDefinition } from '../../../api/entries/reports.ts'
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

/** What a schedule stores for a table. */
interface StoredTable {
  /** The settings of the table when it was scheduled. */
  exportParams?: Partial<TableSettings>
  /** The type of comparison: "weekBefore", "yearBefore", or "custom" for other days. */
  durationCompare?: string
  reportColumns?: number[]
}
type TableParams = TableExportRequest & StoredTable

/** Settings that follow from the type of a report. They replace those that a schedule stores. */
interface FixedSettings {
  table: ScheduledTable
  type: string
  selectedTool: AnalyticsTool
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
function describeReport(tool: SchedulableTool, table: ScheduledTable, customRecord: TmToolRecord | undefined) {
  const { key, type, group } = tool
  const { module, action } = rightToReport(key, customRecord)
  const fixedSettings: FixedSettings = { table, type, selectedTool: key }
  return {
    caption: (texts: Texts) => captionOf(tool, table, texts),
    group,
    rightModule: module as Module,
    rightAction: action,
    // Users and devices are counted as of today.
    coveredPeriod: key === 'member' ? 'none' : 'any',
    scheduledParameters: (stored: StoredTable, days: DateSpan) => exportRequest(fixedSettings, stored, days),
    filters: (reader: ReportContext, stored: StoredTable) => comparisonFilter(reader, table, stored),
    columns: (reader: ReportContext, stored: StoredTable) => selectableColumns(reader, fixedSettings, stored),
    quorls: (reader: ReportContext, { reportParams }: TableParams) => accessibleHotels(reader, reportParams),
    includesAllHotels: true,
  } as const satisfies Partial<TableReport<TableParams>>
}

/** Returns the names of the tool and the table, or a single name if both are the same. */
function captionOf(tool: SchedulableTool, table: ScheduledTable, texts: Texts): string {
  const names = new Set([tool.name(texts), tableName(table, texts)])
  return [...names].join(' – ')
}

/** Returns the request that exports a scheduled table for these days. */
function exportRequest(fixedSettings: FixedSettings, stored: StoredTable, days: DateSpan) {
  const defaultColumns = defaultColumnIDs(fixedSettings.table)
  const { exportParams = {}, durationCompare, reportColumns = defaultColumns, ...otherParams } = stored
  const dates = datesOfReport(days, exportParams, durationCompare)
  // The stored dates were selected when the table was scheduled, so those of the report replace them.
  const reportParams = { quorlIds: [], ...exportParams, ...dates, ...fixedSettings }
  return { ...otherParams, reportColumns, reportParams }
}

/**
 * Returns the filter that selects a comparison for a scheduled table. "Other days" is offered only if dates were
 * selected when the table was scheduled.
 */
function comparisonFilter(
  { texts: { t } }: ReportContext,
  table: ScheduledTable,
  { exportParams = {} }: StoredTable,
): Record<string, ReportFilterDefinition> {
  const hasComparableColumns = columnsOf(table).some(({ isComparable }) => isComparable)
  const comparesClusters = Boolean(exportParams.areaCompare)
  if (!hasComparableColumns || comparesClusters) return {}

  const options = [
    { value: 'weekBefore', label: t('The days before', 'statistic') },
    { value: 'yearBefore', label: t('The year before', 'statistic') },
  ]
  if (exportParams.startDateCompare) options.push({ value: 'custom', label: t('Other days', 'statistic') })
  return { durationCompare: filterByChoice(t('Compare with', 'statistic'), options, t('Nothing', 'statistic')) }
}

/** Returns the columns that the user can select for a scheduled table. */
function selectableColumns(
  reader: ReportContext,
  fixedSettings: FixedSettings,
  { exportParams = {} }: StoredTable,
): ReportColumns {
  const { table } = fixedSettings
  const settings = { quorlIds: [], startDate: '', endDate: '', ...exportParams, ...fixedSettings }
  const labels = labelsOf(reader.server.db, table, accessibleHotels(reader, settings))
  const allColumns = columnsOf(table, { ...settings, labels })
  const columns = exportParams.startDateCompare ? allColumns : withoutCombined(allColumns)
  const headings = headingsOf(columns, reader.texts)
  const options = columns.map(({ uniqueId }, index) => ({ value: uniqueId, label: headingText(headings[index]!) }))
  return { name: 'reportColumns', options }
}

const defaultColumnIDs = (table: ScheduledTable): number[] =>
  withoutCombined(columnsOf(table)).map(({ uniqueId }) => uniqueId)

/** Leaves out the columns that only exist in comparisons, since they combine the values of both periods. */
const withoutCombined = (columns: StatColumn[]) => columns.filter(({ isComparable }) => isComparable !== 'combined')

/** Registers the tables of analytics as reports that users can schedule. */
export function registerMetricReports(app: FastifyInstance) {
  const reports = builtInTools.flatMap(tool => reportsOf(tool))
  for (const report of reports) app.reports.set(report.type, report)
}

/** Returns the reports of a custom tool. */
export const metricReportsOf = (tool: TmToolRecord): Report[] => reportsOf(customTool(tool), tool)
