import type { FastifyInstance } from 'fastify'
import type { StatColumn } from '../../../api/analytics/columns.ts'
import type { TableExportRequest } from '../../../api/analytics/export.ts'
import type { MetricRow } from '../../../api/analytics/calculateTable.ts'
import { headingsOf, headingText } from '../../../api/analytics/headings.ts'
import type { AnalyticsTool } from '../../../api/analytics/statistics.ts'
import { tableByName } from '../../../api/analytics/tableByName.ts'
import { kindOfRows, type RowKind } from '../../../api/analytics/tableSettings.ts'
import { translateDefaultNames } from '../../../api/texts/defaultNames.ts'
import { toolsOf } from '../../core/org/tools.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import type { Texts } from '../../core/texts.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { tableOf, type PdfReport, type ReportContext, type TableReport } from '../../entries/reports/report.ts'
import { dateFormats } from '../../entries/reports/renderReport.ts'
import { pdfRoute, tableRoute } from '../../entries/reports/reportRoutes.ts'
import { namesByID } from '../metrics.ts'
import { reportParams } from './tableSchema.ts'
import { builtInName } from './builtInName.ts'
import { loadTableData, parseDates } from './loadTableData.ts'
import { createPdfTables, type MetricColumn } from './createPdfTables.ts'

function toolName({ server, texts }: ReportContext, tool: AnalyticsTool): string {
  const name = builtInName(tool, texts)
  if (name !== undefined) return name
  const customTool = toolsOf(server.db).find(({ key }) => key === tool)
  return translateDefaultNames(texts, customTool?.name ?? texts.t('Analytics', 'analytics'))
}

/** Returns a function that finds the name of a row by its key. The key of a cluster is its name. */
function namesOfRows({ server: { db } }: ReportContext, kind: RowKind, keys: string[]): (key: string) => string {
  if (kind === 'area') return key => key
  const names = namesByID(db, kind === 'person' ? 'users' : 'quorls', keys)
  return key => names[key] ?? ''
}

const rowHeading = (kind: RowKind, { t }: Texts) =>
  ({
    quorl: t('Hotel', 'statistic'),
    person: t('Person', 'statistic'),
    area: t('Cluster', 'statistic'),
    task: t('Task', 'statistic'),
  })[kind]

/** Formats a period, such as "01.12.2026" until "31.12.2026", as the app does in this hotel. */
function periodText({ server, quorlID }: ReportContext, firstDate: string, lastDate: string): string {
  const { span } = parseDates(firstDate, lastDate)
  const { day } = dateFormats(server.db, quorlID)
  return `${day(span.first)} – ${day(span.last)}`
}

/** Returns the current date as the app shows it in this hotel. */
const todayText = ({ server, quorlID, timezone }: ReportContext): string =>
  dateFormats(server.db, quorlID).day(localTime(unixNow(), timezone).day)

/**
 * Returns the rows and the selected columns of a table. A compared column is followed by the same column for the
 * previous period.
 */
async function selectedData(reader: ReportContext, { reportParams: params, reportColumns }: TableExportRequest) {
  const { texts } = reader
  const { table, byPerson, startDate, endDate, startDateCompare, endDateCompare, selectedTool } = params
  const tableData = await loadTableData(reader, params)
  const { columns, rows, total } = tableByName(table, params, tableData, byPerson)
  const kind = kindOfRows(table, params, byPerson)
  const keys = rows.map(({ key }) => key)
  const { titles } = tableData
  const nameOf = titles ? (key: string) => titles.get(key) ?? '' : namesOfRows(reader, kind, keys)
  const { compare } = new Intl.Collator(texts.locale)

  // With a single hotel, the total would only repeat it. Clusters may contain the same hotels.
  const isSingleHotel = kind === 'quorl' && rows.length === 1
  const hasTotal = kind !== 'area' && !isSingleHotel
  const totalName = kind === 'quorl' ? texts.t('All properties', 'statistic') : texts.t('All', 'statistic')

  const previousDays = tableData.before && periodText(reader, startDateCompare!, endDateCompare!)
  const selectedIDs = new Set(reportColumns.map(Number))
  const headings = headingsOf(columns, texts)
  const columnGroups: MetricColumn[][] = []
  for (const [index, column] of columns.entries()) {
    if (!selectedIDs.has(column.uniqueId)) continue
    columnGroups.push(exportedColumns(column, index, headingText(headings[index]!), previousDays))
  }
  // Users and devices are counted as of today, so there is no period.
  const days = selectedTool === 'member' ? undefined : periodText(reader, startDate, endDate)
  const names: MetricColumn = {
    label: rowHeading(kind, texts),
    width: 30,
    cell: row => (row === total ? totalName : nameOf(row.key) || null),
  }
  return {
    title: `${toolName(reader, selectedTool)} ${days ?? todayText(reader)}`,
    days,
    rows: rows.toSorted((a, b) => compare(nameOf(a.key), nameOf(b.key))),
    total: hasTotal ? total : undefined,
    names,
    columns: columnGroups,
  }
}

/** Returns a column and, if the table has a comparison, the same column for the previous period. */
function exportedColumns(
  { isComparable }: StatColumn,
  index: number,
  label: string,
  previousDays: string | undefined,
): MetricColumn[] {
  const current: MetricColumn = { label, cell: ({ cells }) => cells[index]?.value ?? null }
  if (!previousDays || isComparable !== 'separate') return [current]
  const previous: MetricColumn = {
    label: `${label}, ${previousDays}`,
    cell: ({ cells }) => cells[index]?.before ?? null,
  }
  return [current, previous]
}

const report = {
  caption: ({ t }: Texts) => t('Analytics', 'analytics'),
  group: 'analytics',
  rightModule: 'analytics',
  parameterSchema: objectSchema({
    reportParams,
    reportColumns: { type: 'array', items: idSchema, minItems: 1, maxItems: 500 },
  }),
} as const

/** A report that exports a table of metrics, as shown in analytics. */
export const metricSheetReport: TableReport<TableExportRequest> = {
  ...report,
  type: 'figuresExport',
  async table(reader, params) {
    const { title, days, names, columns, rows, total } = await selectedData(reader, params)
    // An empty row separates the total, so that users who sum up a column don't count everything twice.
    const emptyRow: MetricRow = { key: '', cells: [] }
    const allRows = total ? [...rows, emptyRow, total] : rows
    const sheetColumns = [names]
    // Users collect tables of several weeks below each other, and a sheet has no title: so each row has the dates.
    if (days) {
      const label = reader.texts.t('Days', 'statistic')
      sheetColumns.push({ label, width: 24, cell: row => (row === emptyRow ? null : days) })
    }
    sheetColumns.push(...columns.flat())
    return tableOf(sheetColumns, [allRows], title)
  },
}

export const metricPdfReport: PdfReport<TableExportRequest> = {
  ...report,
  type: 'figuresPDF',
  async content(reader, params) {
    const { title, names, columns, rows, total } = await selectedData(reader, params)
    const content = { names, columns, rows: total ? [total, ...rows] : rows }
    const tables = createPdfTables(content, params.pdfOption, reader.texts.locale)
    return { title, parts: [[{ text: title, style: 'title' }, ...tables]] }
  },
}

export function metricExportRoutes(app: FastifyInstance) {
  tableRoute(app, '/analytics/export/data', metricSheetReport)
  pdfRoute(app, '/analytics/export/pdf', metricPdfReport)
}
