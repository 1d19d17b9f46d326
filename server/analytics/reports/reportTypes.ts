import type { Id } from '../../../api/common.ts'
import type { TmToolRecord } from '../../../api/house/directory.ts'
import { figureReportType } from '../../../api/analytics/reportTypes.ts'
import type { ReportFiltersAnswer, ReportMeta, ReportTypesAnswer } from '../../../api/entries/reports.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { visibleQuorls } from '../../core/house/directory.ts'
import { hasRight } from '../../core/house/rights.ts'
import { toolsOf } from '../../core/house/tools.ts'
import { namedQuorl, requireQuorl, sessionOf, type Asker } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { idOrNothing, record, text } from '../../core/requests/schemas.ts'
import { textsFor } from '../../core/texts.ts'
import { readerOf, type Report } from '../../entries/reports/report.ts'
import { figureReportsOf } from '../exports/figureReports.ts'
import { houseReports, reportsOfTool } from './areaReports.ts'
import { askedOn } from './asked.ts'
import { reportMeta } from './reportMeta.ts'
import type { Order } from './runRow.ts'

const reportsOfOwn = (tool: TmToolRecord) => [...reportsOfTool(tool), ...figureReportsOf(tool)]

/** Hotels have tools of their own, and with them reports. Without one, any that has such a tool will do. */
const findReport = ({ reports, db }: FastifyInstance, type: string, quorlID?: number): Report | undefined =>
  reports.get(type) ??
  toolsOf(db, quorlID)
    .flatMap(reportsOfOwn)
    .find(report => report.type === type)

/** Only files that know their days come by themselves. */
export function reportOf(app: FastifyInstance, type: string, quorlID: number): Report {
  const report = findReport(app, type, quorlID)
  if (!report?.onDays) throw new Refusal(404, 'This no longer exists.')
  return report
}

/** Whether somebody may have reports of this type made in a hotel. */
export function mayReport(asker: Asker, type: string, quorlID: number): boolean {
  const { accessedType = '', accessedBy = 'report' } = findReport(asker.server, type, quorlID) ?? {}
  return hasRight(asker.server.db, sessionOf(asker).userID, quorlID, accessedType, accessedBy)
}

/** Lists hold hundreds of reports, but few types in few hotels. */
export function oncePerType<Found>(find: (type: string, quorlID: number) => Found) {
  const known = new Map<string, Found>()
  return (type: string, quorlID: number): Found => {
    const key = `${quorlID} ${type}`
    if (!known.has(key)) known.set(key, find(type, quorlID))
    return known.get(key)!
  }
}

/**
 * Whoever has it made, as long as she works in one of its hotels, and those who may have such reports made themselves in all hotels of which it tells. One that is
 * about a single entry is open only to whoever may read that.
 */
export function openReports(asker: Asker): (made: Order, quorlIDs: number[]) => boolean {
  const session = sessionOf(asker)
  const { open } = visibleQuorls(asker.server.db, session)
  const isGranted = oncePerType((type, quorlID) => mayReport(asker, type, quorlID))
  const typeOf = oncePerType((type, quorlID) => reportOf(asker.server, type, quorlID))
  return ({ quorlID, createrID, reportType, meta }, quorlIDs) => {
    if (createrID === session.userID) return [quorlID, ...quorlIDs].some(ID => open.includes(ID))
    if (!quorlIDs.every(ID => isGranted(reportType, ID))) return false
    const report = typeOf(reportType, quorlID)
    return report.isReadable?.(asker, askedOn(report, JSON.parse(meta) as ReportMeta, 0) as never) ?? true
  }
}

export const mayOpenReport = (asker: Asker, made: Order, quorlIDs: number[]): boolean =>
  openReports(asker)(made, quorlIDs)

/** Lists name the types of an area by one word. */
export function typesOfWord(app: FastifyInstance, word: string): string[] {
  const area = word === 'guestRequests' ? 'guestRequest' : word
  if (findReport(app, word)) return [word]
  const ofFigures = [true, false].map(isPaper => figureReportType(area, 'createDoneTableModule', isPaper))
  return [`${area}Export`, `${area}PDF`, ...ofFigures]
}

/** The tools of the hotels into which somebody can look: where several have one, that of the running hotel counts. */
function openTools(request: FastifyRequest): Report[] {
  const { db } = request.server
  const here = namedQuorl(request)
  const { open } = visibleQuorls(db, sessionOf(request))
  return open
    .toSorted((a, b) => Number(a === here) - Number(b === here))
    .flatMap(ID => toolsOf(db, ID))
    .flatMap(reportsOfOwn)
}

export function reportTypes(app: FastifyInstance) {
  for (const report of houseReports) app.reports.set(report.type, report)

  app.post('/report/reportTypesList', (request): ReportTypesAnswer => {
    const texts = textsFor(app.db, sessionOf(request).userID)
    const types = [...app.reports.values(), ...openTools(request)].filter(({ onDays }) => onDays)
    return {
      success: true,
      reportTypesList: Object.fromEntries(
        types.map(({ type, caption, group, accessedType, covers = 'some' }) => [
          type,
          { caption: caption(texts), moduleGroup: group, accessedType, covers },
        ]),
      ),
    }
  })

  app.post(
    '/report/reportFilters',
    {
      schema: {
        body: record<{ reportType: string; quorlID?: Id | null; meta?: ReportMeta }>(
          { reportType: text(200) },
          { quorlID: idOrNothing, meta: reportMeta },
        ),
      },
    },
    (request): ReportFiltersAnswer => {
      const { reportType, quorlID, meta = {} } = request.body
      const house = requireQuorl(request, Number(quorlID) || namedQuorl(request))
      const report = reportOf(app, reportType, house)
      const reader = readerOf(request, house)
      const asked = (meta.filters ?? {}) as never
      const reportFilters = report.filters?.(reader, asked) ?? {}
      return {
        success: true,
        reportFilters,
        reportFiltersCount: Object.keys(reportFilters).length,
        columns: report.columns?.(reader, asked),
      }
    },
  )
}
