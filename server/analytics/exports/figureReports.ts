import type { FigureExportRequest } from '../../../api/figures/export.ts'
import { rightToReport } from '../../../api/figures/openTools.ts'
import { figureReportType, type ReportedTable } from '../../../api/figures/reportTypes.ts'
import type { AnalyticsTool } from '../../../api/figures/statistics.ts'
import type { PdfRequest } from '../../../api/pdf.ts'
import type { FastifyInstance } from 'fastify'
import type { Module } from '../../core/house/rights.ts'
import type { Texts } from '../../core/texts.ts'
import type { AskedSpan, Reader, Report } from '../../entries/reports/report.ts'
import { daysOfReport } from './daysOfReport.ts'
import { figuresExport, figuresPdf } from './figuresExport.ts'
import { houseTool } from './houseTool.ts'
import { openPart } from './openPart.ts'

/** What a schedule keeps of a table: what was asked for when it was chosen, and how its days were compared. */
interface Scheduled extends Partial<PdfRequest> {
  exportParams?: object
  reportColumns?: unknown
  durationCompare?: unknown
}

const nameOf = (table: ReportedTable, { t }: Texts) =>
  ({
    createDoneTableModule: t('Created and done', 'statistic'),
    taskCompletionTableModule: t('Checklists', 'statistic'),
    housekeepingTable_new_1: t('Rooms', 'statistic'),
    housekeepingTable_new_2: t('Cleaning', 'statistic'),
    housekeepingTable_new_3: t('Cleaning time', 'statistic'),
    housekeepingTable_new_4: t('Inspection', 'statistic'),
    housekeepingTable_new_5: t('Inspection time', 'statistic'),
    activity_table_1: t('Activity', 'statistic'),
    credits_table_1: t('Credits', 'statistic'),
    activeUsersTableModule: t('Overall', 'statistic'),
    activeDevicesTableModule: t('Devices', 'statistic'),
  })[table]

/** A table of a tool that comes by itself, and the same on paper. */
function reportsOf(tool: AnalyticsTool, table: ReportedTable, caption: (texts: Texts) => string): Report[] {
  const { module, action } = rightToReport(tool)
  const report = {
    caption: (texts: Texts) => `${caption(texts)}: ${nameOf(table, texts)}`,
    group: 'analytics',
    accessedType: module as Module,
    accessedBy: action,
    covers: tool === 'member' ? 'none' : 'any',
    onDays: ({ exportParams, durationCompare, ...asked }: Scheduled, days: AskedSpan) => ({
      ...asked,
      reportParams: {
        ...exportParams,
        ...daysOfReport(days, { ...exportParams }, durationCompare),
        table,
        selectedTool: tool,
      },
    }),
    quorls: (reader: Reader, { reportParams }: FigureExportRequest) => openPart(reader, reportParams).hotels,
  } as const
  return [
    { ...figuresExport, ...report, type: figureReportType(tool, table, false) },
    { ...figuresPdf, ...report, type: figureReportType(tool, table, true) },
  ]
}

const tables: [AnalyticsTool, ReportedTable[]][] = [
  ['tasks2', ['createDoneTableModule', 'taskCompletionTableModule']],
  ['repairTool', ['createDoneTableModule']],
  ['guestRequest', ['createDoneTableModule']],
  [
    'housekeeping',
    [
      'housekeepingTable_new_1',
      'housekeepingTable_new_2',
      'housekeepingTable_new_3',
      'housekeepingTable_new_4',
      'housekeepingTable_new_5',
      'activity_table_1',
      'credits_table_1',
    ],
  ],
  ['member', ['activeUsersTableModule', 'activeDevicesTableModule']],
]

/** The tables of analytics, for those who want them again and again. */
export function figureReports(app: FastifyInstance) {
  for (const [tool, own] of tables) {
    for (const report of own.flatMap(table => reportsOf(tool, table, texts => houseTool(tool, texts)!))) {
      app.reports.set(report.type, report)
    }
  }
}
