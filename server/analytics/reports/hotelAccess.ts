import type { FastifyInstance } from 'fastify'
import { defaultLanguage } from '../../../api/texts/catalogIDs.ts'
import type { Id } from '../../../api/common.ts'
import { backgroundSession } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import { requireQuorl, sessionOf, type RequestContext } from '../../core/org/access.ts'
import { textsOf, type Texts } from '../../core/texts.ts'
import { quorlNames } from '../../entries/reports/filters.ts'
import { reportContext, type ReportContext, type Report } from '../../entries/reports/report.ts'
import { canSchedule } from './reportTypes.ts'
import type { ScheduleRow } from './scheduleRow.ts'
import { NoAccessError } from './explainError.ts'

/** Returns the requested hotel, or by default all hotels that the user may see. */
export function requestedHotels(request: RequestContext, quorlID?: Id | null): number[] {
  if (Number(quorlID)) return [requireQuorl(request, Number(quorlID))]
  return visibleQuorls(request.server.db, sessionOf(request)).accessibleIDs
}

/** Returns the hotels that a report covers. */
export const coveredQuorls = (report: Report, reader: ReportContext, params: object): number[] =>
  report.quorls?.(reader, params as never) ?? [reader.quorlID]

/**
 * Returns why the report can't be made any more. The text is stored in the default language, and translated for each
 * reader.
 */
function accessProblem(isMember: boolean, quorlCount: number): string {
  const { t } = textsOf(defaultLanguage)
  if (isMember) return t('Whoever made this report no longer has the right to do so.', 'report')
  return quorlCount > 1
    ? t('Whoever made this report may no longer see any of its hotels.', 'report')
    : t('Whoever made this report no longer works in this hotel.', 'report')
}

const maxNames = 3

/** Names several hotels: by their names if there are few, otherwise by the name of their cluster. */
export function quorlsName(db: Database, quorlIDs: number[], { t, locale }: Texts): string {
  const names = [...quorlNames(db, quorlIDs).values()]
  if (names.length <= maxNames) return new Intl.ListFormat(locale).format(names)
  const cluster = db.get<{ name: string }>(
    `SELECT name FROM analyticsAreas WHERE ?1 =
       (SELECT json_group_array(quorlID ORDER BY quorlID) FROM analyticsAreaQuorls WHERE areaID = analyticsAreas.ID)`,
    JSON.stringify(quorlIDs.toSorted((a, b) => a - b)),
  )
  return cluster?.name ?? t('All properties', 'statistic')
}

interface ReportAccess {
  reader: ReportContext
  quorlIDs: number[]
  /** Hotels that the report covered before, but that the user may no longer see. */
  leftOut: number[]
}

/** Returns for whom a report is made, and which of its hotels that user may still see. Throws if there are none. */
export function requireHotels(
  app: FastifyInstance,
  schedule: ScheduleRow,
  report: Report,
  params: object,
): ReportAccess {
  const { createrID, quorlID, reportType } = schedule
  const context = { server: app, session: backgroundSession(app.db, createrID) }
  const { accessibleIDs: memberQuorls } = visibleQuorls(app.db, context.session)
  const reader = reportContext(context, quorlID)
  const quorlIDs = coveredQuorls(report, reader, params).filter(
    ID => report.includesAllHotels || memberQuorls.includes(ID),
  )
  const previousQuorls = JSON.parse(schedule.quorlIDs) as number[]

  // The report is made for a hotel in which the creator may still schedule it, usually that of the schedule.
  const isPermitted = (ID: number) => memberQuorls.includes(ID) && canSchedule(context, reportType, ID)
  const permittedHotel = quorlIDs.length ? [quorlID, ...quorlIDs].find(isPermitted) : undefined
  if (!permittedHotel) {
    const isMember = [quorlID, ...previousQuorls].some(ID => memberQuorls.includes(ID))
    throw new NoAccessError(accessProblem(isMember, previousQuorls.length))
  }
  return {
    reader: { ...reader, quorlID: permittedHotel },
    quorlIDs,
    leftOut: previousQuorls.filter(ID => !quorlIDs.includes(ID)),
  }
}

/** Returns a note that names the hotels that were left out, if there are any. */
export function leftOutText(db: Database, quorlIDs: number[], { t, locale }: Texts): string | undefined {
  const names = [...quorlNames(db, quorlIDs).values()]
  if (!names.length) return undefined
  return t('Left out because the creator no longer has access: %hotels', 'report', {
    '%hotels': new Intl.ListFormat(locale).format(names),
  })
}
