import type { Answer, Id } from '../../../api/common.ts'
import { isEmailAddress } from '../../../api/account/emailAddress.ts'
import {
  repeatBases,
  type ReportMeta,
  type ReportSchedule,
  type ReportScheduleAnswer,
  type ReportScheduleForm,
  type ReportTime,
} from '../../../api/entries/reports.ts'
import { nextReportAfter, alignStartDate } from '../../../api/time/reportTimes.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { rm } from 'node:fs/promises'
import { hashOf } from '../../core/accounts/secrets.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { currentQuorl, requireQuorl, sessionOf, type RequestContext } from '../../core/org/access.ts'
import { outdatedVersionError, HttpError } from '../../core/httpError.ts'
import {
  idSchema,
  optionalIdSchema,
  objectSchema,
  stringSchema,
  nullableStringSchema,
} from '../../core/requests/schemas.ts'
import { textsForRequest, type Texts } from '../../core/texts.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { reportContext } from '../../entries/reports/report.ts'
import { requireEditableArticle } from '../../posts/handbook/openArticle.ts'
import { mayRead } from '../../posts/handbook/rights.ts'
import { articleRow } from '../../posts/handbook/rows.ts'
import { scheduledRequest, coveredDays, isCompleteFilter } from './scheduledRequest.ts'
import { requestedHotels, requireHotels, quorlsName, coveredQuorls } from './hotelAccess.ts'
import { redirectMails } from './deliver.ts'
import { reportFile } from './reportFile.ts'
import { reportMeta } from './reportMeta.ts'
import { resolvePause, markPauseRead } from './scheduleKind.ts'
import type { ScheduleRow } from './scheduleRow.ts'
import { canOpenReport, canSchedule, cachePerType, createAccessCheck, reportOf, typesOfFilter } from './reportTypes.ts'
import { explainError } from './explainError.ts'

type EditableSettings = Omit<ScheduleRow, 'quorlIDs' | 'nextDay' | 'nextTime' | 'pauseReason'>

/** Hash of all settings that users can edit, to detect conflicting changes. */
const versionOf = ({
  reportName,
  reportType,
  time,
  outputAs,
  recipientEmails,
  outputObjectID,
  meta,
}: EditableSettings) =>
  hashOf(JSON.stringify([reportName, reportType, time, outputAs, recipientEmails, outputObjectID, meta]))

/** Returns the title of an article, if the user may read it. */
function readableTitle(request: RequestContext, articleID: number): string | undefined {
  const { db } = request.server
  if (!mayRead(db, articleID, sessionOf(request).userID)) return undefined
  return articleRow(db, articleID)?.title
}

function recordOf(request: RequestContext, row: ScheduleRow, mayEdit: boolean, texts: Texts): ReportSchedule {
  const { outputObjectID, pauseReason, nextTime, reportStatus } = row
  const hotels = quorlsName(request.server.db, JSON.parse(row.quorlIDs) as number[], texts)
  return {
    ID: row.ID,
    quorlID: row.quorlID,
    createrID: row.createrID,
    createTime: row.createTime,
    reportName: row.reportName,
    reportType: row.reportType,
    outputAs: row.outputAs,
    recipientEmails: row.recipientEmails,
    reportStatus,
    version: versionOf(row),
    mayEdit,
    hotels,
    ...(JSON.parse(row.time) as ReportTime),
    meta: JSON.parse(row.meta) as ReportMeta,
    outputObjectID: outputObjectID || undefined,
    article: outputObjectID ? readableTitle(request, outputObjectID) : undefined,
    pauseReason: pauseReason ? texts.t(pauseReason, 'report') : undefined,
    nextTime: reportStatus === 'active' && nextTime ? nextTime : undefined,
  }
}

/** Returns the columns that say when the next run is due. */
export function nextOf(time: ReportTime): Pick<ScheduleRow, 'nextDay' | 'nextTime'> {
  const next = nextReportAfter(time, unixNow())
  return { nextDay: next?.day ?? null, nextTime: next?.time ?? null }
}

export const scheduleRow = (db: Database, ID: Id) =>
  db.get<ScheduleRow>('SELECT * FROM reportSchedules WHERE ID = ?', Number(ID))

export function requireSchedule(request: RequestContext, ID: Id): ScheduleRow {
  const row = scheduleRow(request.server.db, ID)
  if (!row || !canOpenReport(request, row, [row.quorlID])) throw new HttpError(404, 'This no longer exists.')
  requireQuorl(request, row.quorlID)
  return row
}

const maxRecipients = 50
const shortText = stringSchema(40)
const formSchema = objectSchema<ReportScheduleForm>(
  {
    reportName: stringSchema(500, 1),
    reportType: stringSchema(200, 1),
    timeZone: stringSchema(100),
    isRepeat: { enum: ['Y', 'N'] },
    reportDateTime: stringSchema(19),
    outputAs: { enum: ['email', 'article', 'analytics'] },
  },
  {
    reportSchedulerID: optionalIdSchema,
    version: stringSchema(100),
    quorlID: optionalIdSchema,
    repeatBasis: { enum: [...repeatBases, '', null] },
    step: { type: 'integer', minimum: 1, maximum: 1000 },
    reportStartDate: shortText,
    repeatDay: shortText,
    repeatDate: shortText,
    recipientEmails: { type: 'array', items: stringSchema(320), maxItems: maxRecipients, nullable: true },
    outputObjectID: optionalIdSchema,
    meta: reportMeta,
  },
)

function isTimeZone(name: string): boolean {
  try {
    localTime(0, name)
    return true
  } catch {
    return false
  }
}

/** Validates the form and returns it as a row. */
function parseForm(request: FastifyRequest<{ Body: ReportScheduleForm }>, previous?: ScheduleRow) {
  const { body } = request
  const quorlID = requireQuorl(request, Number(body.quorlID) || previous?.quorlID || currentQuorl(request))
  if (!canSchedule(request, body.reportType, quorlID)) throw new HttpError(403, 'You don’t have permission to do this.')

  const time = parseTime(request, quorlID, previous)
  const next = nextOf(time)
  const timeJson = JSON.stringify(time)
  // The settings of a report that has run for the last time, such as its name, can still be changed.
  if (!next.nextTime && timeJson !== previous?.time) throw new HttpError(400, 'Please choose a date in the future')

  const reportName = body.reportName.trim()
  if (!reportName) throw new HttpError(400, 'validationFailure')
  const recipientEmails = body.outputAs === 'email' ? parseAddresses(body.recipientEmails ?? []) : ''
  const outputObjectID =
    body.outputAs === 'article' ? requireEditableArticle(request, body.outputObjectID ?? 0).ID : null

  const meta = body.meta ?? {}
  const coveredIDs = requireValidMeta(request, quorlID, meta, time)
  return {
    quorlID,
    reportName,
    reportType: body.reportType,
    time: timeJson,
    outputAs: body.outputAs,
    recipientEmails,
    outputObjectID,
    meta: JSON.stringify(meta),
    quorlIDs: JSON.stringify(coveredIDs),
    ...next,
  }
}

/** Returns when the report runs. Throws if the time zone is invalid. */
function parseTime(
  { server, body }: FastifyRequest<{ Body: ReportScheduleForm }>,
  quorlID: number,
  previous: ScheduleRow | undefined,
): ReportTime {
  const formTime: ReportTime = {
    timeZone: body.timeZone || timezoneOfQuorl(server.db, quorlID),
    isRepeat: body.isRepeat,
    repeatBasis: body.repeatBasis ?? '',
    step: body.step ?? 1,
    reportStartDate: body.reportStartDate,
    reportDateTime: body.reportDateTime,
    repeatDay: body.repeatDay,
    repeatDate: body.repeatDate,
  }
  if (!isTimeZone(formTime.timeZone)) throw new HttpError(400, 'Please enter a valid date')
  return alignStartDate(formTime, unixNow(), previous && JSON.parse(previous.time))
}

/** Returns the addresses in the format of the database, separated by semicolons. Throws if one is invalid. */
function parseAddresses(input: string[]): string {
  const addresses = input.map(address => address.trim()).filter(Boolean)
  if (!addresses.length || !addresses.every(isEmailAddress)) {
    throw new HttpError(400, 'Please enter a valid e-mail address')
  }
  return addresses.join(';')
}

/** Throws if the type of report doesn't support these settings. Returns the hotels that the report covers. */
function requireValidMeta(
  request: FastifyRequest<{ Body: ReportScheduleForm }>,
  quorlID: number,
  meta: ReportMeta,
  { timeZone }: ReportTime,
): number[] {
  const report = reportOf(request.server, request.body.reportType, quorlID)
  const { day: today } = localTime(unixNow(), timeZone)
  const needsDays = (report.coveredPeriod ?? 'some') === 'some'
  const lacksDays = needsDays && !coveredDays(meta, today).fromDate

  const reader = reportContext(request, quorlID)
  const availableFilters = report.filters?.(reader, (meta.filters ?? {}) as never) ?? {}
  const hasValidFilters = (meta.reportFilterDetails ?? []).every(
    detail => Object.hasOwn(availableFilters, detail.key) && isCompleteFilter(detail),
  )

  const params = scheduledRequest(report, meta, today)
  if (lacksDays || !hasValidFilters || !request.validateInput(params, report.parameterSchema)) {
    throw new HttpError(400, 'validationFailure')
  }
  return coveredQuorls(report, reader, params)
}

const maxSchedules = 1000
/** Maximum length of the settings of all schedules of a user, in characters. */
const maxTotalLength = 2_000_000

/**
 * Throws if a user has too many schedules, or too long settings: all reports of a morning share one queue, and all
 * schedules of a hotel one list.
 */
function requireScheduleQuota(db: Database, row: Pick<ScheduleRow, 'createrID' | 'meta' | 'recipientEmails'>, ID = 0) {
  const otherSchedules = db.get<{ count: number; letters: number }>(
    `SELECT count(*) AS count, total(length(meta) + length(recipientEmails)) AS letters
     FROM reportSchedules WHERE createrID = ? AND ID != ?`,
    row.createrID,
    ID,
  )!
  const letters = otherSchedules.letters + row.meta.length + row.recipientEmails.length
  if (otherSchedules.count >= maxSchedules || letters > maxTotalLength) {
    throw new HttpError(409, 'You have too many scheduled reports. Please delete some first.')
  }
}

/** Throws if the report can't run, since its schedule would only be paused again. */
function requireRunnable(app: FastifyInstance, schedule: ScheduleRow) {
  const { reportType, quorlID, time, meta } = schedule
  const { day } = localTime(unixNow(), (JSON.parse(time) as ReportTime).timeZone)
  try {
    const report = reportOf(app, reportType, quorlID)
    requireHotels(app, schedule, report, scheduledRequest(report, JSON.parse(meta) as ReportMeta, day))
  } catch (err) {
    const explained = explainError(err)
    throw explained ? new HttpError(409, explained.reason) : err
  }
}

const orderBySql = new Map([
  ['nameAsc', 'folded(reportName), ID'],
  ['nameDesc', 'folded(reportName) DESC, ID DESC'],
  ['createTimeAsc', 'createTime, ID'],
  ['createTimeDesc', 'createTime DESC, ID DESC'],
])
const defaultPageSize = 30

interface ListRequest {
  reportType?: string | null
  quorlID?: Id | null
  count?: number
  outputAs?: string | null
  reportName?: string | null
  q?: string | null
  sort?: string | null
  first?: string | null
}

function saveSchedule(request: FastifyRequest<{ Body: ReportScheduleForm }>): ReportScheduleAnswer {
  const { server: app, body } = request
  const { db } = app
  const { reportSchedulerID, version } = body
  const previous = reportSchedulerID ? requireSchedule(request, reportSchedulerID) : undefined
  if (previous && version && version !== versionOf(previous)) throw outdatedVersionError()
  // The user becomes the creator: from now on, the report is made with their permissions.
  const row = { ...parseForm(request, previous), createrID: sessionOf(request).userID }
  requireScheduleQuota(db, row, previous?.ID)

  let savedID: number
  if (previous) {
    savedID = previous.ID
    // Resume a report that was paused automatically: the reason concerned its previous creator.
    const resumedStatus = previous.pauseReason ? { reportStatus: 'active', pauseReason: null } : {}
    db.update('reportSchedules', savedID, { ...row, ...resumedStatus })
    redirectMails(app, { ...row, ID: savedID })
    resolvePause(db, previous)
  } else {
    savedID = db.insert('reportSchedules', { ...row, createTime: unixNow() })
  }
  const savedRow = scheduleRow(db, savedID)!
  return { success: true, reportSchedule: recordOf(request, savedRow, true, textsForRequest(request)) }
}

interface StatusRequest {
  reportSchedulerID: Id
  status: 'active' | 'paused'
}

/** Pauses or resumes a report. */
function changeStatus(request: FastifyRequest<{ Body: StatusRequest }>): Answer {
  const { db } = request.server
  const { reportSchedulerID, status } = request.body
  const schedule = requireSchedule(request, reportSchedulerID)
  const { ID, time } = schedule
  const isResumed = status === 'active'
  // After an automatic pause, the creator no longer has access. So the user who resumes it becomes the creator.
  const createrID = isResumed && schedule.pauseReason ? sessionOf(request).userID : schedule.createrID
  if (isResumed) requireRunnable(request.server, { ...schedule, createrID })
  // Runs that were missed during the pause are skipped.
  const next = nextOf(JSON.parse(time) as ReportTime)
  db.update('reportSchedules', ID, { createrID, reportStatus: status, pauseReason: null, ...next })
  resolvePause(db, schedule)
  return { success: true }
}

/** Deletes a schedule, with the files of its reports, and their emails that haven't been delivered yet. */
async function deleteSchedule(request: FastifyRequest<{ Params: { ID: Id } }>): Promise<Answer> {
  const { server: app } = request
  const { db } = app
  const { ID } = requireSchedule(request, request.params.ID)
  const runs = db.all<{ ID: number }>('SELECT ID FROM reportRuns WHERE scheduleID = ?', ID)
  redirectMails(app, { ID, recipientEmails: '' })
  db.run('DELETE FROM reportSchedules WHERE ID = ?', ID)
  resolvePause(db, { ID })
  await Promise.all(runs.map(run => rm(reportFile(app, run), { force: true })))
  return { success: true }
}

interface ListAnswer extends Answer {
  reportSchedulerList: ReportSchedule[]
  /** The value of `first` for the next page. */
  next?: string
  showMore: boolean
}

function listSchedules(request: FastifyRequest<{ Body: ListRequest }>): ListAnswer {
  const { server: app, body } = request
  const { reportType, quorlID, count = defaultPageSize, outputAs, reportName, q, sort } = body
  const first = Number(body.first) || 0
  const mayOpen = createAccessCheck(request)
  const rows = app.db.all<ScheduleRow>(
    `SELECT * FROM reportSchedules
     WHERE quorlID IN (SELECT value FROM json_each(?1)) AND (?2 IS NULL OR reportType IN (SELECT value FROM json_each(?2)))
       AND (?3 IS NULL OR outputAs = ?3) AND instr(folded(reportName), folded(?4))
     ORDER BY ${orderBySql.get(sort ?? '') ?? "reportStatus = 'paused' OR nextTime IS NULL, nextTime, ID"}`,
    JSON.stringify(requestedHotels(request, quorlID)),
    reportType ? JSON.stringify(typesOfFilter(app, reportType)) : null,
    outputAs || null,
    reportName || q || '',
  )
  const accessibleRows = rows.filter(row => mayOpen(row, [row.quorlID]))
  const page = accessibleRows.slice(first, first + count)
  const texts = textsForRequest(request)
  const mayEdit = cachePerType((type, hotelID) => canSchedule(request, type, hotelID))
  return {
    success: true,
    reportSchedulerList: page.map(row => recordOf(request, row, mayEdit(row.reportType, row.quorlID), texts)),
    next: String(first + count),
    showMore: accessibleRows.length > first + count,
  }
}

/** Routes for saving, pausing, deleting and listing scheduled reports. */
export function reportScheduleRoutes(app: FastifyInstance) {
  const { db } = app

  // Limit the size of the settings, since the list of schedules contains those of all of them.
  app.post('/report/saveReportSchedule', { bodyLimit: 50_000, schema: { body: formSchema } }, saveSchedule)

  app.post(
    '/report/reportSchedulerDetail',
    { schema: { body: objectSchema<{ reportSchedulerID: Id }>({ reportSchedulerID: idSchema }) } },
    (request): Answer & { reportScheduler: ReportSchedule } => {
      const row = requireSchedule(request, request.body.reportSchedulerID)
      const mayEdit = canSchedule(request, row.reportType, row.quorlID)
      markPauseRead(db, row, sessionOf(request).userID)
      return { success: true, reportScheduler: recordOf(request, row, mayEdit, textsForRequest(request)) }
    },
  )

  app.post(
    '/report/changeStatus',
    {
      schema: {
        body: objectSchema<StatusRequest>({ reportSchedulerID: idSchema, status: { enum: ['active', 'paused'] } }),
      },
    },
    changeStatus,
  )

  app.post(
    '/report/deleteReport/:ID',
    { schema: { params: objectSchema<{ ID: Id }>({ ID: idSchema }) } },
    deleteSchedule,
  )

  app.post(
    '/report/reportSchedulerList',
    {
      schema: {
        body: objectSchema<ListRequest>(
          {},
          {
            reportType: nullableStringSchema(200),
            quorlID: optionalIdSchema,
            count: { type: 'integer', minimum: 1, maximum: 1000 },
            outputAs: nullableStringSchema(20),
            reportName: nullableStringSchema(500),
            q: nullableStringSchema(500),
            sort: nullableStringSchema(20),
            first: nullableStringSchema(20),
          },
        ),
      },
    },
    listSchedules,
  )
}
