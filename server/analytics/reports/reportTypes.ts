import type { Id } from '../../../api/common.ts'
import type { TmToolRecord } from '../../../api/org/directory.ts'
import { tableReportType } from '../../../api/analytics/reportTypes.ts'
import type { ReportFiltersAnswer, ReportMeta, ReportTypesAnswer } from '../../../api/entries/reports.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { visibleQuorls } from '../../core/org/directory.ts'
import { hasRight } from '../../core/org/rights.ts'
import { toolsOf } from '../../core/org/tools.ts'
import { currentQuorl, requireQuorl, sessionOf, type RequestContext } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { optionalIdSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { textsFor } from '../../core/texts.ts'
import { reportContext, type Report } from '../../entries/reports/report.ts'
import { metricReportsOf } from '../exports/metricReports.ts'
import { builtInReports, reportsOfTool } from './moduleReports.ts'
import { scheduledRequest } from './scheduledRequest.ts'
import { reportMeta } from './reportMeta.ts'
import type { Order } from './runRow.ts'

const reportsOfCustomTool = (tool: TmToolRecord) => [...reportsOfTool(tool), ...metricReportsOf(tool)]

/**
 * Finds a report by its type, also among the reports of custom tools. Without `quorlID`, the tools of all hotels are
 * searched.
 */
function findReport({ reports, db }: FastifyInstance, type: string, quorlID?: number): Report | undefined {
  const builtInReport = reports.get(type)
  if (builtInReport) return builtInReport
  const customReports = toolsOf(db, quorlID).flatMap(reportsOfCustomTool)
  return customReports.find(report => report.type === type)
}

/**
 * Returns the report of this type. Throws if there is none, or if it can't be scheduled because it has no
 * `scheduledParameters`.
 */
export function reportOf(app: FastifyInstance, type: string, quorlID: number): Report {
  const report = findReport(app, type, quorlID)
  if (!report?.scheduledParameters) throw new HttpError(404, 'This no longer exists.')
  return report
}

/** Whether the user may schedule reports of this type in a hotel. */
export function canSchedule(request: RequestContext, type: string, quorlID: number): boolean {
  const { rightModule = '', rightAction = 'report' } = findReport(request.server, type, quorlID) ?? {}
  return hasRight(request.server.db, sessionOf(request).userID, quorlID, rightModule, rightAction)
}

/** Caches the results of `find`, since lists contain hundreds of reports, but few types and hotels. */
export function cachePerType<Found>(find: (type: string, quorlID: number) => Found) {
  const cache = new Map<string, Found>()
  return (type: string, quorlID: number): Found => {
    const key = `${quorlID} ${type}`
    if (!cache.has(key)) cache.set(key, find(type, quorlID))
    return cache.get(key)!
  }
}

/**
 * Returns a check for who may open a report. Its creator may, as long as they work in one of its hotels. Others need
 * the permission to schedule such reports in all hotels that it covers. If it is about a single entry, they must also
 * be able to read that entry.
 */
export function createAccessCheck(request: RequestContext): (order: Order, quorlIDs: number[]) => boolean {
  const session = sessionOf(request)
  const { accessibleIDs: memberQuorls } = visibleQuorls(request.server.db, session)
  const hasPermission = cachePerType((type, quorlID) => canSchedule(request, type, quorlID))
  const reportOfType = cachePerType((type, quorlID) => reportOf(request.server, type, quorlID))
  return ({ quorlID, createrID, reportType, meta }, quorlIDs) => {
    if (createrID === session.userID) return [quorlID, ...quorlIDs].some(ID => memberQuorls.includes(ID))
    if (!quorlIDs.every(ID => hasPermission(reportType, ID))) return false
    const report = reportOfType(reportType, quorlID)
    if (!report.isReadable) return true
    // Only the entry matters here, not the day.
    const params = scheduledRequest(report, JSON.parse(meta) as ReportMeta, 0)
    return report.isReadable(request, params as never)
  }
}

export const canOpenReport = (request: RequestContext, order: Order, quorlIDs: number[]): boolean =>
  createAccessCheck(request)(order, quorlIDs)

/** Returns the report types that a filter selects. One filter stands for all reports of a module or tool. */
export function typesOfFilter(app: FastifyInstance, filter: string): string[] {
  if (findReport(app, filter)) return [filter]
  const tool = filter === 'guestRequests' ? 'guestRequest' : filter
  const table = 'createDoneTableModule'
  return [`${tool}Export`, `${tool}PDF`, tableReportType(tool, table, true), tableReportType(tool, table, false)]
}

/**
 * Returns the reports of custom tools in all hotels of the user. The current hotel is last, so that its tool is used if
 * several hotels have the same one.
 */
function customReports(request: FastifyRequest): Report[] {
  const { db } = request.server
  const currentID = currentQuorl(request)
  const { accessibleIDs: memberIDs } = visibleQuorls(db, sessionOf(request))
  const otherQuorls = memberIDs.filter(ID => ID !== currentID)
  const sortedQuorls = memberIDs.includes(currentID) ? [...otherQuorls, currentID] : otherQuorls
  return sortedQuorls.flatMap(ID => toolsOf(db, ID)).flatMap(reportsOfCustomTool)
}

/** Routes that describe the types of reports, and their filters and columns. */
export function reportTypes(app: FastifyInstance) {
  for (const report of builtInReports) app.reports.set(report.type, report)

  app.post('/report/reportTypesList', (request): ReportTypesAnswer => {
    const texts = textsFor(app.db, sessionOf(request).userID)
    const reportTypesList: ReportTypesAnswer['reportTypesList'] = {}
    for (const report of [...app.reports.values(), ...customReports(request)]) {
      const { type, caption, group, rightModule, coveredPeriod = 'some', scheduledParameters } = report
      if (!scheduledParameters) continue
      reportTypesList[type] = {
        caption: caption(texts),
        moduleGroup: group,
        accessedType: rightModule,
        covers: coveredPeriod,
      }
    }
    return { success: true, reportTypesList }
  })

  app.post(
    '/report/reportFilters',
    {
      schema: {
        body: objectSchema<{ reportType: string; quorlID?: Id | null; meta?: ReportMeta }>(
          { reportType: stringSchema(200) },
          { quorlID: optionalIdSchema, meta: reportMeta },
        ),
      },
    },
    (request): ReportFiltersAnswer => {
      const { reportType, quorlID, meta = {} } = request.body
      const hotelID = requireQuorl(request, Number(quorlID) || currentQuorl(request))
      const report = reportOf(app, reportType, hotelID)
      const reader = reportContext(request, hotelID)
      const params = (meta.filters ?? {}) as never
      const reportFilters = report.filters?.(reader, params) ?? {}
      return {
        success: true,
        reportFilters,
        reportFiltersCount: Object.keys(reportFilters).length,
        columns: report.columns?.(reader, params),
      }
    },
  )
}
