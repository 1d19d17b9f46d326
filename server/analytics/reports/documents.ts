import type { Answer, Id } from '../../../api/common.ts'
import type { ReportDocuments, ReportRun, ReportTime } from '../../../api/entries/reports.ts'
import type { FastifyInstance } from 'fastify'
import { createReadStream } from 'node:fs'
import { sessionOf, type Asker } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, idOrNothing, record, text, textOrNull } from '../../core/requests/schemas.ts'
import { localTime, readDay, type Day } from '../../core/time/localTime.ts'
import { day as secondsOfDay } from '../../core/time/time.ts'
import { textsFor, type Texts } from '../../core/texts.ts'
import { savedAs } from '../../entries/files/download.ts'
import { mailTrouble } from './deliver.ts'
import { askedHotels, leftOutText, placeName } from './hotels.ts'
import { mayOpenReport, openReports } from './reportTypes.ts'
import { reportFile } from './reportFile.ts'
import type { RunRow } from './runRow.ts'
import type { ScheduleRow } from './scheduleRow.ts'
import { openSchedule } from './schedules.ts'

type Row = RunRow & { reportName: string; recipientEmails: string; timetable: string; orderedFor: string }

const rows = `
  SELECT reportRuns.*, reportName, recipientEmails, reportSchedules.time AS timetable,
    reportSchedules.quorlIDs AS orderedFor
  FROM reportRuns JOIN reportSchedules ON reportSchedules.ID = scheduleID`

/** By the clocks of its schedule. */
const momentText = (day: Day, seconds: number): string =>
  new Date((day * secondsOfDay + seconds) * 1000).toISOString().slice(0, 19).replace('T', ' ')

function recordOf(app: FastifyInstance, row: Row, hotels: string, texts: Texts): ReportRun {
  const { ID, scheduleID, reportName, reportType, time, timetable, fileTitle, failure } = row
  const { timeZone } = JSON.parse(timetable) as ReportTime
  const { day, seconds } = localTime(time, timeZone)
  const remark = leftOutText(app.db, JSON.parse(row.leftOut) as number[], texts)
  const trouble = failure ? texts.t(failure, 'report') : mailTrouble(app, row, texts)
  return {
    ID,
    schedulerID: scheduleID,
    reportName,
    reportType,
    reportDateTime: momentText(day, seconds),
    time,
    timeZone,
    hotels,
    ...(fileTitle && { fileTitle, filePath: `report/file/${ID}` }),
    ...(trouble && { failure: trouble }),
    ...(remark && { remark }),
  }
}

const hotelsOf = ({ quorlIDs }: RunRow) => JSON.parse(quorlIDs) as number[]

function recordsOf(app: FastifyInstance, rows: Row[], texts: Texts): ReportRun[] {
  // One that failed tells of none.
  const placeOf = (row: Row) => (row.fileTitle ? row.quorlIDs : row.orderedFor)
  const names = new Map(
    [...new Set(rows.map(placeOf))].map(place => [place, placeName(app.db, JSON.parse(place) as number[], texts)]),
  )
  return rows.map(row => recordOf(app, row, names.get(placeOf(row))!, texts))
}

interface QueueRequest {
  listType: 'notification' | 'queue' | 'analytics'
  quorlID?: Id | null
  reportSchedulerID?: Id | null
  limit?: string | null
  reportDateFrom?: string | null
  reportDateTo?: string | null
}

const mostRuns = 1000
const mostLast = 100

/** What was made for the analytics of hotels, the latest first. Of a single report, one also wants to know what failed. */
function documentsFor(asker: Asker, quorlIDs: number[], asked: QueueRequest) {
  const { db } = asker.server
  const { reportSchedulerID, reportDateFrom, reportDateTo } = asked
  const isOpen = openReports(asker)
  const open = db
    .all<ScheduleRow>(
      `SELECT * FROM reportSchedules
       WHERE quorlID IN (SELECT value FROM json_each(?1)) AND outputAs = 'analytics' AND ?2 IN (0, ID)`,
      JSON.stringify(quorlIDs),
      Number(reportSchedulerID) || 0,
    )
    .filter(schedule => isOpen(schedule, [schedule.quorlID]))
  const runs = db.all<Row>(
    `${rows} WHERE scheduleID IN (SELECT value FROM json_each(?)) AND state IN ('done', ?) AND day BETWEEN ? AND ?
     ORDER BY reportRuns.time DESC LIMIT ${mostRuns + 1}`,
    JSON.stringify(open.map(({ ID }) => ID)),
    reportSchedulerID ? 'failed' : 'done',
    readDay(reportDateFrom) ?? 0,
    readDay(reportDateTo) ?? Number.MAX_SAFE_INTEGER,
  )
  // Some tell of other hotels, too.
  return { runs: runs.slice(0, mostRuns).filter(run => isOpen(run, hotelsOf(run))), showMore: runs.length > mostRuns }
}

/** What was made, and what went wrong. */
export function reportDocuments(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/report/reportQueueList',
    {
      schema: {
        body: record<QueueRequest>(
          { listType: { enum: ['notification', 'queue', 'analytics'] } },
          {
            quorlID: idOrNothing,
            reportSchedulerID: idOrNothing,
            limit: { type: 'string', pattern: '^[0-9]{0,5}$', nullable: true },
            reportDateFrom: textOrNull(10),
            reportDateTo: textOrNull(10),
          },
        ),
      },
    },
    (request): Answer & { reportQueueList: ReportRun[] | ReportDocuments; showMore?: boolean } => {
      const { listType, reportSchedulerID, limit } = request.body
      const { userID } = sessionOf(request)
      const texts = textsFor(db, userID)
      const told = (all: Row[]) => recordsOf(app, all, texts)
      const isOpen = openReports(request)
      // Some were made for others, or tell of hotels in which she doesn't work any more.
      const openOnes = (all: Row[]) => all.filter(row => isOpen(row, hotelsOf(row)))
      if (listType === 'notification') {
        const own = db.all<Row>(
          `${rows} WHERE reportRuns.createrID = ? AND state IN ('done', 'failed') ORDER BY reportRuns.time DESC LIMIT ${mostRuns}`,
          userID,
        )
        return { success: true, reportQueueList: told(openOnes(own)) }
      }
      if (listType === 'queue') {
        const { ID } = openSchedule(request, reportSchedulerID || 0)
        const last = db.all<Row>(`${rows} WHERE scheduleID = ? ORDER BY reportRuns.time DESC LIMIT ${mostLast}`, ID)
        return { success: true, reportQueueList: told(openOnes(last).slice(0, Number(limit || 5))) }
      }
      const { runs, showMore } = documentsFor(request, askedHotels(request, request.body.quorlID), request.body)
      return {
        success: true,
        reportQueueList: {
          scheduleQueue: told(runs),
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
        params: record<{ ID: Id }>({ ID: id }),
        querystring: record<{ title?: string }>({}, { title: text(1000) }),
      },
    },
    (request, reply) => {
      const row = db.get<Row>(`${rows} WHERE reportRuns.ID = ?`, Number(request.params.ID))
      if (!row?.fileTitle || !mayOpenReport(request, row, hotelsOf(row)))
        throw new Refusal(404, 'This no longer exists.')
      return reply
        .header('content-disposition', savedAs(request.query.title || row.fileTitle))
        .type('application/octet-stream')
        .send(createReadStream(reportFile(app, row)))
    },
  )
}
