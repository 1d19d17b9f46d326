import type { FastifyInstance } from 'fastify'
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
import { tableOf, type PdfReport, type ReportContext, type TableReport } from '../../entries/reports/report.ts'
import { pdfRoute, tableRoute } from '../../entries/reports/reportRoutes.ts'
import { namesByID } from '../metrics.ts'
import { reportParams } from './tableSchema.ts'
import { builtInName } from './builtInName.ts'
import { todayText } from './accessiblePart.ts'
import { loadTableData } from './loadTableData.ts'
import { createPdfTables, type MetricColumn } from './createPdfTables.ts'

const toolName = ({ server, texts }: ReportContext, tool: AnalyticsTool): string =>
  builtInName(tool, texts) ??
  translateDefaultNames(
    texts,
    toolsOf(server.db).find(({ key }) => key === tool)?.name ?? texts.t('Analytics', 'analytics'),
  )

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

/**
 * Returns the rows and the selected columns of a table. A compared column is followed by the same column for the
 * previous period.
 */
async function selectedData(reader: ReportContext, { reportParams: params, reportColumns }: TableExportRequest) {
  const { texts } = reader
  const { table, byPerson, startDate, endDate, startDateCompare, endDateCompare } = params
  const tableData = await loadTableData(reader, params)
  const { columns, rows, total } = tableByName(table, params, tableData, byPerson)
  const kind = kindOfRows(table, params, byPerson)
  const keys = rows.map(({ key }) => key)
  const { titles } = tableData
  const nameOf = titles ? (key: string) => titles.get(key) ?? '' : namesOfRows(reader, kind, keys)
  const { compare } = new Intl.Collator(texts.locale)
  const sorted = rows.toSorted((a, b) => compare(nameOf(a.key), nameOf(b.key)))
  const all = kind === 'quorl' ? texts.t('All properties', 'statistic') : texts.t('All', 'statistic')

  // With a single hotel, the total would only repeat it.
  const hasTotal = kind !== 'area' && !(kind === 'quorl' && rows.length === 1)

  const selectedIDs = new Set(reportColumns.map(Number))
  const headings = headingsOf(columns, texts)
  // Users and devices are counted as of today, so there is no period.
  const days = params.selectedTool === 'member' ? undefined : `${startDate} – ${endDate}`
  return {
    title: `${toolName(reader, params.selectedTool)} ${days ?? todayText(reader)}`,
    days,
    rows: sorted,
    total: hasTotal ? total : undefined,
    names: {
      label: rowHeading(kind, texts),
      width: 30,
      cell: row => (row === total ? all : nameOf(row.key) || null),
    } as MetricColumn,
    columns: columns.flatMap((column, at): MetricColumn[][] => {
      if (!selectedIDs.has(column.uniqueId)) return []
      const label = headingText(headings[at]!)
      const now: MetricColumn = { label, cell: ({ cells }) => cells[at]?.value ?? null }
      if (!startDateCompare || column.isComparable !== 'separate') return [[now]]
      const before = `${label}, ${startDateCompare} – ${endDateCompare}`
      return [[now, { label: before, cell: ({ cells }) => cells[at]?.before ?? null }]]
    }),
  }
}

const report = {
  caption: ({ t }: Texts) => t('Analytics', 'analytics'),
  group: 'analytics',
  accessedType: 'analytics',
  asked: objectSchema({ reportParams, reportColumns: { type: 'array', items: idSchema, minItems: 1, maxItems: 500 } }),
} as const

/** A report that exports a table of metrics, as shown in analytics. */
export const metricSheetReport: TableReport<TableExportRequest> = {
  ...report,
  type: 'figuresExport',
  async table(reader, params) {
    const { title, days, names, columns, rows, total } = await selectedData(reader, params)
    // An empty row separates the total, so that users who sum up a column don't count everything twice.
    const emptyRow = { key: '', cells: [] }
    // Users collect tables of several weeks below each other, and a sheet has no title: so each row has the dates.
    const ofDays = days
      ? [
          {
            label: reader.texts.t('Days', 'statistic'),
            width: 24,
            cell: (row: MetricRow) => (row === emptyRow ? null : days),
          },
        ]
      : []
    return tableOf([names, ...ofDays, ...columns.flat()], [total ? [...rows, emptyRow, total] : rows], title)
  },
}

export const metricPdfReport: PdfReport<TableExportRequest> = {
  ...report,
  type: 'figuresPDF',
  async content(reader, params) {
    const { title, rows, total, ...metrics } = await selectedData(reader, params)
    const all = { ...metrics, rows: total ? [total, ...rows] : rows }
    const parts = createPdfTables(all, params.pdfOption, reader.texts.locale)
    return { title, parts: [[{ text: title, style: 'title' }, ...parts]] }
  },
}

export function metricExportRoutes(app: FastifyInstance) {
  tableRoute(app, '/analytics/export/data', metricSheetReport)
  pdfRoute(app, '/analytics/export/pdf', metricPdfReport)
}
