import type { Answer, Id } from '../../../api/common.ts'
import type { ReportDocuments, ReportRun, ReportTime } from '../../../api/entries/reports.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { createReadStream } from 'node:fs'
import { sessionOf, type RequestContext } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import {
  idSchema,
  optionalIdSchema,
  objectSchema,
  stringSchema,
  nullableStringSchema,
} from '../../core/requests/schemas.ts'
import { localTime, parseDay, type Day } from '../../core/time/localTime.ts'
import { secondsPerDay } from '../../core/time/time.ts'
import { textsFor, type Texts } from '../../core/texts.ts'
import { contentDisposition } from '../../entries/files/download.ts'
import { deliveryProblems } from './deliver.ts'
import { requestedHotels, leftOutText, quorlsName } from './hotelAccess.ts'
import { canOpenReport, createAccessCheck } from './reportTypes.ts'
import { reportFile } from './reportFile.ts'
import type { RunRow } from './runRow.ts'
import type { ScheduleRow } from './scheduleRow.ts'
import { requireSchedule } from './schedules.ts'

/** A run of a report, with some columns of its schedule. */
interface Row extends RunRow {
  reportName: string
  recipientEmails: string
  /** JSON of `ReportTime`. */
  timetable: string
  /** JSON array: the hotels that the schedule covers. */
  scheduledQuorls: string
}

const rowsSql = `
  SELECT reportRuns.*, reportName, recipientEmails, reportSchedules.time AS timetable,
    reportSchedules.quorlIDs AS scheduledQuorls
  FROM reportRuns JOIN reportSchedules ON reportSchedules.ID = scheduleID`

/** Formats a time in the time zone of the schedule. */
const formatTime = (day: Day, seconds: number): string =>
  new Date((day * secondsPerDay + seconds) * 1000).toISOString().slice(0, 19).replace('T', ' ')

function recordOf(app: FastifyInstance, row: Row, hotels: string, texts: Texts): ReportRun {
  const { ID, scheduleID, reportName, reportType, time, timetable, fileTitle, failure } = row
  const { timeZone } = JSON.parse(timetable) as ReportTime
  const { day, seconds } = localTime(time, timeZone)
  const remark = leftOutText(app.db, JSON.parse(row.leftOut) as number[], texts)
  const problem = failure ? texts.t(failure, 'report') : deliveryProblems(app, row, texts)
  return {
    ID,
    schedulerID: scheduleID,
    reportName,
    reportType,
    reportDateTime: formatTime(day, seconds),
    time,
    timeZone,
    hotels,
    fileTitle: fileTitle || undefined,
    filePath: fileTitle ? `report/file/${ID}` : undefined,
    failure: problem || undefined,
    remark,
  }
}

const hotelsOf = ({ quorlIDs }: RunRow) => JSON.parse(quorlIDs) as number[]

function recordsOf(app: FastifyInstance, rows: Row[], texts: Texts): ReportRun[] {
  // A run that failed has no hotels, so name those of its schedule.
  const hotelsJson = (row: Row) => (row.fileTitle ? row.quorlIDs : row.scheduledQuorls)
  // Many rows have the same hotels, so name each selection only once.
  const names = new Map<string, string>()
  for (const quorlsJson of new Set(rows.map(hotelsJson))) {
    names.set(quorlsJson, quorlsName(app.db, JSON.parse(quorlsJson) as number[], texts))
  }
  return rows.map(row => recordOf(app, row, names.get(hotelsJson(row))!, texts))
}

interface QueueRequest {
  listType: 'notification' | 'queue' | 'analytics'
  quorlID?: Id | null
  reportSchedulerID?: Id | null
  limit?: string | null
  reportDateFrom?: string | null
  reportDateTo?: string | null
}

const maxRuns = 1000
const maxRecentRuns = 100

/** Returns the documents generated for analytics, latest first. For a single report, failed runs are included. */
function documentsFor(request: RequestContext, quorlIDs: number[], params: QueueRequest) {
  const { db } = request.server
  const { reportSchedulerID, reportDateFrom, reportDateTo } = params
  const mayOpen = createAccessCheck(request)
  const schedules = db.all<ScheduleRow>(
    `SELECT * FROM reportSchedules
     WHERE quorlID IN (SELECT value FROM json_each(?1)) AND outputAs = 'analytics' AND ?2 IN (0, ID)`,
    JSON.stringify(quorlIDs),
    Number(reportSchedulerID) || 0,
  )
  const accessibleSchedules = schedules.filter(schedule => mayOpen(schedule, [schedule.quorlID]))
  const runs = db.all<Row>(
    `${rowsSql} WHERE scheduleID IN (SELECT value FROM json_each(?)) AND state IN ('done', ?) AND day BETWEEN ? AND ?
     ORDER BY reportRuns.time DESC LIMIT ${maxRuns + 1}`,
    JSON.stringify(accessibleSchedules.map(({ ID }) => ID)),
    reportSchedulerID ? 'failed' : 'done',
    parseDay(reportDateFrom) ?? 0,
    parseDay(reportDateTo) ?? Number.MAX_SAFE_INTEGER,
  )
  // A report may contain other hotels, too, so check each run.
  const accessibleRuns = runs.slice(0, maxRuns).filter(run => mayOpen(run, hotelsOf(run)))
  return { runs: accessibleRuns, showMore: runs.length > maxRuns }
}

interface QueueAnswer extends Answer {
  reportQueueList: ReportRun[] | ReportDocuments
  showMore?: boolean
}

/**
 * Lists report runs: those that the user has created ("notification"), those of one schedule ("queue"), or the
 * documents in analytics.
 */
function listRuns(request: FastifyRequest<{ Body: QueueRequest }>): QueueAnswer {
  const { server: app, body } = request
  const { listType, reportSchedulerID, limit, quorlID } = body
  const { userID } = sessionOf(request)
  const texts = textsFor(app.db, userID)
  const mayOpen = createAccessCheck(request)
  // Leave out documents that were made for others, or about hotels that the user has left.
  const filterAccessible = (runs: Row[]) => runs.filter(run => mayOpen(run, hotelsOf(run)))

  if (listType === 'notification') {
    const ownRuns = app.db.all<Row>(
      `${rowsSql} WHERE reportRuns.createrID = ? AND state IN ('done', 'failed') ORDER BY reportRuns.time DESC LIMIT ${maxRuns}`,
      userID,
    )
    return { success: true, reportQueueList: recordsOf(app, filterAccessible(ownRuns), texts) }
  }
  if (listType === 'queue') {
    const { ID } = requireSchedule(request, reportSchedulerID || 0)
    const latestRuns = app.db.all<Row>(
      `${rowsSql} WHERE scheduleID = ? ORDER BY reportRuns.time DESC LIMIT ${maxRecentRuns}`,
      ID,
    )
    const shownRuns = filterAccessible(latestRuns).slice(0, Number(limit || 5))
    return { success: true, reportQueueList: recordsOf(app, shownRuns, texts) }
  }

  const { runs, showMore } = documentsFor(request, requestedHotels(request, quorlID), body)
  const scheduleReports: ReportDocuments['scheduleReports'] = {}
  for (const { scheduleID, reportName, fileTitle } of runs) {
    scheduleReports[scheduleID] = { reportName, fileTitle: fileTitle ?? '' }
  }
  return { success: true, reportQueueList: { scheduleQueue: recordsOf(app, runs, texts), scheduleReports }, showMore }
}

/** Routes for the documents of scheduled reports, and for the errors of failed runs. */
export function reportDocumentRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/report/reportQueueList',
    {
      schema: {
        body: objectSchema<QueueRequest>(
          { listType: { enum: ['notification', 'queue', 'analytics'] } },
          {
            quorlID: optionalIdSchema,
            reportSchedulerID: optionalIdSchema,
            limit: { type: 'string', pattern: '^[0-9]{0,5}$', nullable: true },
            reportDateFrom: nullableStringSchema(10),
            reportDateTo: nullableStringSchema(10),
          },
        ),
      },
    },
    listRuns,
  )

  app.get(
    '/report/file/:ID',
    {
      compress: false,
      schema: {
        params: objectSchema<{ ID: Id }>({ ID: idSchema }),
        querystring: objectSchema<{ title?: string }>({}, { title: stringSchema(1000) }),
      },
    },
    (request, reply) => {
      const row = db.get<Row>(`${rowsSql} WHERE reportRuns.ID = ?`, Number(request.params.ID))
      if (!row?.fileTitle || !canOpenReport(request, row, hotelsOf(row))) {
        throw new HttpError(404, 'This no longer exists.')
      }
      return reply
        .header('content-disposition', contentDisposition(request.query.title || row.fileTitle))
        .type('application/octet-stream')
        .send(createReadStream(reportFile(app, row)))
    },
  )
}
