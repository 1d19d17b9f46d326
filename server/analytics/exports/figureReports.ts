/*
 * Turns each table of an analytics tool into two reports with the same settings, one as a sheet
 * and one on paper. The tools that the house has are entered into `app.reports` under their type,
 * while those of a hotel's own tool are returned to the caller. For a run, `onDays` joins the kept
 * settings with the days into a request. The request then passes through `openPart` before
 * `figuresExport` or `figuresPdf` reads any figures.
 */
import type { TmToolRecord } from '../../../api/house/directory.ts'
import { columnsOf } from '../../../api/analytics/catalogue.ts'
import type { FigureExportRequest } from '../../../api/analytics/export.ts'
import { headingsOf, headingText } from '../../../api/analytics/headings.ts'
import { rightToReport } from '../../../api/analytics/openTools.ts'
import { figureReportType } from '../../../api/analytics/reportTypes.ts'
import type { TableSettings } from '../../../api/analytics/tableSettings.ts'
import type { PdfRequest } from '../../../api/entries/pdf.ts'
import type { ReportFilterDefinition } from '../../../api/entries/reports.ts'
import type { FastifyInstance } from 'fastify'
import type { Module } from '../../core/house/rights.ts'
import type { Texts } from '../../core/texts.ts'
import { filterByChoice } from '../../entries/reports/filters.ts'
import type { AskedSpan, Reader, Report } from '../../entries/reports/report.ts'
import { daysOfReport } from './daysOfReport.ts'
import { figuresExport, figuresPdf } from './figuresExport.ts'
import { openHotelsOf, openPart } from './openPart.ts'
import { labelsOf } from './readFigures.ts'
import { houseTools, ownTool, tableName, type ReportedTool } from './reportedTools.ts'

/** What a schedule keeps of a table: what was asked for when it was chosen, and how its days were compared. */
interface Scheduled {
  exportParams?: Partial<TableSettings>
  durationCompare?: string
}
type Asked = FigureExportRequest & Scheduled

/** What the days can be compared with. Other days are known only where some were chosen. */
function comparisonFilter(
  { texts: { t } }: Reader,
  { exportParams = {} }: Scheduled,
): Record<string, ReportFilterDefinition> {
  // Where two clusters are compared, the second cluster takes the place of other days, so no
  // choice is offered.
  if (exportParams.areaCompare) return {}
  const options = [
    { value: 'weekBefore', label: t('The days before', 'statistic') },
    { value: 'yearBefore', label: t('The year before', 'statistic') },
    ...(exportParams.startDateCompare ? [{ value: 'custom', label: t('Other days', 'statistic') }] : []),
  ]
  return { durationCompare: filterByChoice(t('Compare with', 'statistic'), options, t('Nothing', 'statistic')) }
}

/** Each table of a tool, and the same on paper. */
function reportsOf({ key, type, name, group, tables }: ReportedTool, own?: TmToolRecord): Report[] {
  const { module, action } = rightToReport(key, own)
  // Users are counted as of now, so their tables cover no days and offer nothing to compare with.
  const hasDays = key !== 'member'
  return tables.flatMap(table => {
    const fixed = { table, type, selectedTool: key }
    // The columns of a report for which none were chosen. Combined ones are left out because they
    // need the values of two periods.
    const usual = columnsOf(table).flatMap(one => (one.isComparable === 'combined' ? [] : one.uniqueId))
    // The caption goes through a set, so a table that is named like its tool shows that name once.
    const report = {
      caption: (texts: Texts) => [...new Set([name(texts), tableName(table, texts)])].join(' – '),
      group,
      accessedType: module as Module,
      accessedBy: action,
      covers: hasDays ? 'any' : 'none',
      // The order of the spreads matters: the days of this run replace those kept in
      // `exportParams`, and `fixed` comes last so that kept settings can't lead to another table
      // or tool.
      onDays: ({ exportParams = {}, durationCompare, reportColumns = usual, ...asked }: Asked, days: AskedSpan) => ({
        ...asked,
        reportColumns,
        reportParams: {
          quorlIds: [],
          ...exportParams,
          ...daysOfReport(days, exportParams, durationCompare),
          ...fixed,
        },
      }),
      filters: (reader: Reader, asked: Scheduled) =>
        hasDays && table !== 'taskCompletionTableModule' ? comparisonFilter(reader, asked) : {},
      columns(reader: Reader, { exportParams = {} }: Scheduled) {
        // No figures are read here, so empty days will do where none were kept.
        const asked = { quorlIds: [], startDate: '', endDate: '', ...exportParams, ...fixed }
        const labels = labelsOf(reader.server.db, table, openHotelsOf(reader, asked))
        // A combined column is offered only if days to compare with were kept. Created repairs,
        // for example, offer columns 36 to 40, and 41 only with a `startDateCompare`.
        const columns = columnsOf(table, { ...asked, labels }).filter(
          ({ isComparable }) => isComparable !== 'combined' || exportParams.startDateCompare,
        )
        const headings = headingsOf(columns, reader.texts)
        // Headings are matched to columns by position, so both must come from the same filtered
        // list.
        const options = columns.map(({ uniqueId }, at) => ({ value: uniqueId, label: headingText(headings[at]!) }))
        return { name: 'reportColumns' as const, options }
      },
      quorls: (reader: Reader, { reportParams }: Asked) => openHotelsOf(reader, reportParams),
      areOpen: true,
    } as const
    // This happens at each reading, so a request that was kept long ago is held against what the
    // reader may see now.
    const openTo = <One extends Asked>(reader: Reader, asked: One): One => ({
      ...asked,
      reportParams: openPart(reader, asked.reportParams),
    })
    // `report` must follow `figuresExport` to replace its general caption, group and right; `type`
    // and `table` then replace what either of them brought along.
    const asTable = {
      ...figuresExport,
      ...report,
      type: figureReportType(key, table, false),
      table: (reader: Reader, asked: Asked) => figuresExport.table(reader, openTo(reader, asked)),
    }
    const onPaper = {
      ...figuresPdf,
      ...report,
      type: figureReportType(key, table, true),
      paper: (reader: Reader, asked: Asked & PdfRequest) => figuresPdf.paper(reader, openTo(reader, asked)),
    }
    return [asTable, onPaper]
  })
}

/** The tables of analytics, for those who want them again and again. */
export function figureReports(app: FastifyInstance) {
  for (const report of houseTools.flatMap(tool => reportsOf(tool))) app.reports.set(report.type, report)
}

/** The same for something that a hotel has for itself. */
export const figureReportsOf = (tool: TmToolRecord): Report[] => reportsOf(ownTool(tool), tool)
