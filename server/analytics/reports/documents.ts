import type { Answer, Id } from '../../../api/common.ts'
import type { ReportDocuments, ReportRun, ReportTime } from '../../../api/entries/reports.ts'
import type { FastifyInstance } from 'fastify'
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

type Row = RunRow & { reportName: string; recipientEmails: string; timetable: string; orderedFor: string }

const rowsSql = `
  SELECT reportRuns.*, reportName, recipientEmails, reportSchedules.time AS timetable,
    reportSchedules.quorlIDs AS orderedFor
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
    ...(fileTitle && { fileTitle, filePath: `report/file/${ID}` }),
    ...(problem && { failure: problem }),
    ...(remark && { remark }),
  }
}

const hotelsOf = ({ quorlIDs }: RunRow) => JSON.parse(quorlIDs) as number[]

function recordsOf(app: FastifyInstance, rows: Row[], texts: Texts): ReportRun[] {
  // A run that failed has no hotels, so name those of its schedule.
  const hotelsJson = (row: Row) => (row.fileTitle ? row.quorlIDs : row.orderedFor)
  const names = new Map(
    [...new Set(rows.map(hotelsJson))].map(quorlsJson => [
      quorlsJson,
      quorlsName(app.db, JSON.parse(quorlsJson) as number[], texts),
    ]),
  )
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
  const isOpen = createAccessCheck(request)
  const accessibleSchedules = db
    .all<ScheduleRow>(
      `SELECT * FROM reportSchedules
       WHERE quorlID IN (SELECT value FROM json_each(?1)) AND outputAs = 'analytics' AND ?2 IN (0, ID)`,
      JSON.stringify(quorlIDs),
      Number(reportSchedulerID) || 0,
    )
    .filter(schedule => isOpen(schedule, [schedule.quorlID]))
  const runs = db.all<Row>(
    `${rowsSql} WHERE scheduleID IN (SELECT value FROM json_each(?)) AND state IN ('done', ?) AND day BETWEEN ? AND ?
     ORDER BY reportRuns.time DESC LIMIT ${maxRuns + 1}`,
    JSON.stringify(accessibleSchedules.map(({ ID }) => ID)),
    reportSchedulerID ? 'failed' : 'done',
    parseDay(reportDateFrom) ?? 0,
    parseDay(reportDateTo) ?? Number.MAX_SAFE_INTEGER,
  )
  // A report may contain other hotels, too, so check each run.
  return { runs: runs.slice(0, maxRuns).filter(run => isOpen(run, hotelsOf(run))), showMore: runs.length > maxRuns }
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
    (request): Answer & { reportQueueList: ReportRun[] | ReportDocuments; showMore?: boolean } => {
      const { listType, reportSchedulerID, limit } = request.body
      const { userID } = sessionOf(request)
      const texts = textsFor(db, userID)
      const toRecords = (all: Row[]) => recordsOf(app, all, texts)
      const isOpen = createAccessCheck(request)
      // Leave out documents that were made for others, or about hotels that the user has left.
      const filterAccessible = (all: Row[]) => all.filter(row => isOpen(row, hotelsOf(row)))
      if (listType === 'notification') {
        const ownRuns = db.all<Row>(
          `${rowsSql} WHERE reportRuns.createrID = ? AND state IN ('done', 'failed') ORDER BY reportRuns.time DESC LIMIT ${maxRuns}`,
          userID,
        )
        return { success: true, reportQueueList: toRecords(filterAccessible(ownRuns)) }
      }
      if (listType === 'queue') {
        const { ID } = requireSchedule(request, reportSchedulerID || 0)
        const last = db.all<Row>(
          `${rowsSql} WHERE scheduleID = ? ORDER BY reportRuns.time DESC LIMIT ${maxRecentRuns}`,
          ID,
        )
        return { success: true, reportQueueList: toRecords(filterAccessible(last).slice(0, Number(limit || 5))) }
      }
      const { runs, showMore } = documentsFor(request, requestedHotels(request, request.body.quorlID), request.body)
      return {
        success: true,
        reportQueueList: {
          scheduleQueue: toRecords(runs),
          scheduleReports: Object.fromEntries(
            runs.map(({ scheduleID, reportName, fileTitle }) => [
              scheduleID,
              { reportName, fileTitle: fileTitle ?? '' },
            ]),
          ),
        },
        showMore,
      }
    },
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
      if (!row?.fileTitle || !canOpenReport(request, row, hotelsOf(row)))
        throw new HttpError(404, 'This no longer exists.')
      return reply
        .header('content-disposition', contentDisposition(request.query.title || row.fileTitle))
        .type('application/octet-stream')
        .send(createReadStream(reportFile(app, row)))
    },
  )
}
