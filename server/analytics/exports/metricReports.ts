import type { TmToolRecord } from '../../../api/org/directory.ts'
import { columnsOf } from '../../../api/analytics/tableColumns.ts'
import type { TableExportRequest } from '../../../api/analytics/export.ts'
import { headingsOf, headingText } from '../../../api/analytics/headings.ts'
import { rightToReport } from '../../../api/analytics/analysableTools.ts'
import { tableReportType } from '../../../api/analytics/reportTypes.ts'
import type { TableSettings } from '../../../api/analytics/tableSettings.ts'
import type { PdfRequest } from '../../../api/entries/pdf.ts'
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
type Asked = TableExportRequest & StoredTable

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
    ...(exportParams.startDateCompare ? [{ value: 'custom', label: t('Other days', 'statistic') }] : []),
  ]
  return { durationCompare: filterByChoice(t('Compare with', 'statistic'), options, t('Nothing', 'statistic')) }
}

/** Returns the reports for all tables of a tool, each as a spreadsheet and as a PDF. */
function reportsOf({ key, type, name, group, tables }: SchedulableTool, customRecord?: TmToolRecord): Report[] {
  const { module, action } = rightToReport(key, customRecord)
  const hasDays = key !== 'member'
  return tables.flatMap(table => {
    const fixedParams = { table, type, selectedTool: key }
    const defaultColumns = columnsOf(table).flatMap(one => (one.isComparable === 'combined' ? [] : one.uniqueId))
    const report = {
      caption: (texts: Texts) => [...new Set([name(texts), tableName(table, texts)])].join(' – '),
      group,
      accessedType: module as Module,
      accessedBy: action,
      covers: hasDays ? 'any' : 'none',
      scheduledParameters: (
        { exportParams = {}, durationCompare, reportColumns = defaultColumns, ...params }: Asked,
        days: DateSpan,
      ) => ({
        ...params,
        reportColumns,
        reportParams: {
          quorlIds: [],
          ...exportParams,
          ...datesOfReport(days, exportParams, durationCompare),
          ...fixedParams,
        },
      }),
      filters: (reader: ReportContext, params: StoredTable) =>
        hasDays && table !== 'taskCompletionTableModule' ? comparisonFilter(reader, params) : {},
      columns(reader: ReportContext, { exportParams = {} }: StoredTable) {
        const params = { quorlIds: [], startDate: '', endDate: '', ...exportParams, ...fixedParams }
        const labels = labelsOf(reader.server.db, table, accessibleHotels(reader, params))
        const columns = columnsOf(table, { ...params, labels }).filter(
          ({ isComparable }) => isComparable !== 'combined' || exportParams.startDateCompare,
        )
        const headings = headingsOf(columns, reader.texts)
        const options = columns.map(({ uniqueId }, at) => ({ value: uniqueId, label: headingText(headings[at]!) }))
        return { name: 'reportColumns' as const, options }
      },
      quorls: (reader: ReportContext, { reportParams }: Asked) => accessibleHotels(reader, reportParams),
      includesAllHotels: true,
    } as const satisfies Partial<TableReport<Asked>>
    const limitToAccess = <One extends Asked>(reader: ReportContext, params: One): One => ({
      ...params,
      reportParams: accessiblePart(reader, params.reportParams),
    })
    const tableReport: TableReport<Asked> = {
      ...metricSheetReport,
      ...report,
      type: tableReportType(key, table, false),
      table: (reader: ReportContext, params: Asked) => metricSheetReport.table(reader, limitToAccess(reader, params)),
    }
    const pdfReport: PdfReport<Asked> = {
      ...metricPdfReport,
      ...report,
      type: tableReportType(key, table, true),
      content: (reader: ReportContext, params: Asked & PdfRequest) =>
        metricPdfReport.content(reader, limitToAccess(reader, params)),
    }
    return [tableReport, pdfReport]
  })
}

/** Registers the tables of analytics as reports that users can schedule. */
export function registerMetricReports(app: FastifyInstance) {
  for (const report of builtInTools.flatMap(tool => reportsOf(tool))) app.reports.set(report.type, report)
}

/** Returns the reports of a custom tool. */
export const metricReportsOf = (tool: TmToolRecord): Report[] => reportsOf(customTool(tool), tool)
