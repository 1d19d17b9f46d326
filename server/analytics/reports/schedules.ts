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
import { comingReport, fromFirstDay } from '../../../api/time/reportTimes.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { rm } from 'node:fs/promises'
import { hashOf } from '../../core/accounts/secrets.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { namedQuorl, requireQuorl, sessionOf, type Asker } from '../../core/house/access.ts'
import { outdated, Refusal } from '../../core/refusal.ts'
import { id, idOrNothing, record, text, textOrNull } from '../../core/requests/schemas.ts'
import { textsForRequest, type Texts } from '../../core/texts.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { readerOf } from '../../entries/reports/report.ts'
import { openToChange } from '../../posts/handbook/openArticle.ts'
import { mayRead } from '../../posts/handbook/rights.ts'
import { articleRow } from '../../posts/handbook/rows.ts'
import { askedOn, coveredDays, isComplete } from './asked.ts'
import { askedHotels, openHotels, placeName, toldQuorls } from './hotels.ts'
import { redirectMails } from './deliver.ts'
import { reportFile } from './reportFile.ts'
import { reportMeta } from './reportMeta.ts'
import { pauseIsOver, pauseIsSeen } from './scheduleKind.ts'
import type { ScheduleRow } from './scheduleRow.ts'
import { mayOpenReport, mayReport, oncePerType, openReports, reportOf, typesOfWord } from './reportTypes.ts'
import { whyNot } from './whyNot.ts'

type Chosen = Omit<ScheduleRow, 'quorlIDs' | 'nextDay' | 'nextTime' | 'pauseReason'>

/** Changes with all that somebody can choose. */
const versionOf = ({ reportName, reportType, time, outputAs, recipientEmails, outputObjectID, meta }: Chosen) =>
  hashOf(JSON.stringify([reportName, reportType, time, outputAs, recipientEmails, outputObjectID, meta]))

function recordOf(
  asker: Asker,
  { time, meta, pauseReason, outputObjectID, nextDay: _, quorlIDs, nextTime, ...row }: ScheduleRow,
  mayEdit: boolean,
  texts: Texts,
): ReportSchedule {
  const { db } = asker.server
  const article =
    outputObjectID && mayRead(db, outputObjectID, sessionOf(asker).userID) && articleRow(db, outputObjectID)
  return {
    ...row,
    version: versionOf({ ...row, time, meta, outputObjectID }),
    mayEdit,
    hotels: placeName(db, JSON.parse(quorlIDs) as number[], texts),
    ...(JSON.parse(time) as ReportTime),
    meta: JSON.parse(meta) as ReportMeta,
    ...(outputObjectID && { outputObjectID }),
    ...(article && { article: article.title }),
    ...(pauseReason && { pauseReason: texts.t(pauseReason, 'report') }),
    ...(nextTime && row.reportStatus === 'active' && { nextTime }),
  }
}

/** When the next one is due, as its row has it. */
export function nextOf(time: ReportTime): Pick<ScheduleRow, 'nextDay' | 'nextTime'> {
  const next = comingReport(time, unixNow())
  return { nextDay: next?.day ?? null, nextTime: next?.time ?? null }
}

export const scheduleRow = (db: Database, ID: Id) =>
  db.get<ScheduleRow>('SELECT * FROM reportSchedules WHERE ID = ?', Number(ID))

export function openSchedule(asker: Asker, ID: Id): ScheduleRow {
  const row = scheduleRow(asker.server.db, ID)
  if (!row || !mayOpenReport(asker, row, [row.quorlID])) throw new Refusal(404, 'This no longer exists.')
  requireQuorl(asker, row.quorlID)
  return row
}

const mostRecipients = 50
const pad = text(40)
const form = record<ReportScheduleForm>(
  {
    reportName: text(500, 1),
    reportType: text(200, 1),
    timeZone: text(100),
    isRepeat: { enum: ['Y', 'N'] },
    reportDateTime: text(19),
    outputAs: { enum: ['email', 'article', 'analytics'] },
  },
  {
    reportSchedulerID: idOrNothing,
    version: text(100),
    quorlID: idOrNothing,
    repeatBasis: { enum: [...repeatBases, '', null] },
    step: { type: 'integer', minimum: 1, maximum: 1000 },
    reportStartDate: pad,
    repeatDay: pad,
    repeatDate: pad,
    recipientEmails: { type: 'array', items: text(320), maxItems: mostRecipients, nullable: true },
    outputObjectID: idOrNothing,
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

/** What the form says, if it makes sense. */
function rowOf(request: FastifyRequest<{ Body: ReportScheduleForm }>, former?: ScheduleRow) {
  const { server, body } = request
  const { db } = server
  const quorlID = requireQuorl(request, Number(body.quorlID) || former?.quorlID || namedQuorl(request))
  if (!mayReport(request, body.reportType, quorlID)) throw new Refusal(403, 'You are not allowed to do this.')

  const chosen: ReportTime = {
    timeZone: body.timeZone || timezoneOfQuorl(db, quorlID),
    isRepeat: body.isRepeat,
    repeatBasis: body.repeatBasis ?? '',
    step: body.step ?? 1,
    reportStartDate: body.reportStartDate,
    reportDateTime: body.reportDateTime,
    repeatDay: body.repeatDay,
    repeatDate: body.repeatDate,
  }
  if (!isTimeZone(chosen.timeZone)) throw new Refusal(400, 'Please enter a valid date')
  const time = fromFirstDay(chosen, unixNow(), former && JSON.parse(former.time))
  const next = nextOf(time)
  const written = JSON.stringify(time)
  // One that has been made keeps its day when only its name changes.
  if (!next.nextTime && written !== former?.time) throw new Refusal(400, 'There is no such date in the future')

  const reportName = body.reportName.trim()
  if (!reportName) throw new Refusal(400, 'validationFailure')
  const recipientEmails =
    body.outputAs === 'email' ? (body.recipientEmails ?? []).map(one => one.trim()).filter(Boolean) : []
  if (body.outputAs === 'email' && !(recipientEmails.length && recipientEmails.every(isEmailAddress))) {
    throw new Refusal(400, 'Please enter a valid e-mail address')
  }
  const outputObjectID = body.outputAs === 'article' ? openToChange(request, body.outputObjectID ?? 0).ID : null

  const meta = body.meta ?? {}
  const report = reportOf(server, body.reportType, quorlID)
  const { day: today } = localTime(unixNow(), time.timeZone)
  const lacksDays = (report.covers ?? 'some') === 'some' && !coveredDays(meta, today).fromDate
  const reader = readerOf(request, quorlID)
  const known = report.filters?.(reader, (meta.filters ?? {}) as never) ?? {}
  const isNarrowed = (meta.reportFilterDetails ?? []).every(one => Object.hasOwn(known, one.key) && isComplete(one))
  const asked = askedOn(report, meta, today)
  if (lacksDays || !isNarrowed || !request.validateInput(asked, report.asked)) {
    throw new Refusal(400, 'validationFailure')
  }
  return {
    quorlID,
    reportName,
    reportType: body.reportType,
    time: written,
    outputAs: body.outputAs,
    recipientEmails: recipientEmails.join(';'),
    outputObjectID,
    meta: JSON.stringify(meta),
    quorlIDs: JSON.stringify(toldQuorls(report, reader, asked)),
    ...next,
  }
}

const mostSchedules = 1000
/** Of all that they are about. */
const mostLetters = 2_000_000

/** All reports of a morning stand in one queue, and those of a hotel in one list: nobody fills them for the others. */
function requireFewSchedules(db: Database, row: Pick<ScheduleRow, 'createrID' | 'meta' | 'recipientEmails'>, ID = 0) {
  const others = db.get<{ count: number; letters: number }>(
    `SELECT count(*) AS count, total(length(meta) + length(recipientEmails)) AS letters
     FROM reportSchedules WHERE createrID = ? AND ID != ?`,
    row.createrID,
    ID,
  )!
  const letters = others.letters + row.meta.length + row.recipientEmails.length
  if (others.count >= mostSchedules || letters > mostLetters)
    throw new Refusal(409, 'You have too many scheduled reports. Please delete some first.')
}

/** What the hotel would only pause again the next time isn't resumed. */
function requireMakeable(app: FastifyInstance, schedule: ScheduleRow) {
  const { reportType, quorlID, time, meta } = schedule
  const { day } = localTime(unixNow(), (JSON.parse(time) as ReportTime).timeZone)
  try {
    const report = reportOf(app, reportType, quorlID)
    openHotels(app, schedule, report, askedOn(report, JSON.parse(meta) as ReportMeta, day))
  } catch (err) {
    const known = whyNot(err)
    throw known ? new Refusal(409, known.reason) : err
  }
}

const orders = new Map([
  ['nameAsc', 'folded(reportName), ID'],
  ['nameDesc', 'folded(reportName) DESC, ID DESC'],
  ['createTimeAsc', 'createTime, ID'],
  ['createTimeDesc', 'createTime DESC, ID DESC'],
])
const usualPage = 30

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

/** When which reports are made, and for whom. */
export function reportSchedules(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/report/saveReportSchedule',
    // Lists hold all of them.
    { bodyLimit: 50_000, schema: { body: form } },
    (request): ReportScheduleAnswer => {
      const { reportSchedulerID, version } = request.body
      const { userID: createrID } = sessionOf(request)
      const former = reportSchedulerID ? openSchedule(request, reportSchedulerID) : undefined
      if (former && version && version !== versionOf(former)) {
        throw outdated()
      }
      // Whoever changes it takes it over: what it is about is read with her own rights from then on.
      const row = { ...rowOf(request, former), createrID }
      // So nothing is left of what the hotel has paused it for.
      const goesOn = former?.pauseReason && { reportStatus: 'active', pauseReason: null }
      requireFewSchedules(db, row, former?.ID)
      if (former) {
        db.update('reportSchedules', former.ID, { ...row, ...goesOn })
        redirectMails(app, { ...row, ID: former.ID })
        pauseIsOver(db, former)
      }
      const ID = former?.ID ?? db.insert('reportSchedules', { ...row, createTime: unixNow() })
      return { success: true, reportSchedule: recordOf(request, scheduleRow(db, ID)!, true, textsForRequest(request)) }
    },
  )

  app.post(
    '/report/reportSchedulerDetail',
    { schema: { body: record<{ reportSchedulerID: Id }>({ reportSchedulerID: id }) } },
    (request): Answer & { reportScheduler: ReportSchedule } => {
      const row = openSchedule(request, request.body.reportSchedulerID)
      const mayEdit = mayReport(request, row.reportType, row.quorlID)
      pauseIsSeen(db, row, sessionOf(request).userID)
      return { success: true, reportScheduler: recordOf(request, row, mayEdit, textsForRequest(request)) }
    },
  )

  app.post(
    '/report/changeStatus',
    {
      schema: {
        body: record<{ reportSchedulerID: Id; status: 'active' | 'paused' }>({
          reportSchedulerID: id,
          status: { enum: ['active', 'paused'] },
        }),
      },
    },
    (request): Answer => {
      const { reportSchedulerID, status } = request.body
      const schedule = openSchedule(request, reportSchedulerID)
      const { ID, time } = schedule
      const isResumed = status === 'active'
      // The hotel has paused what its creator may no longer have: whoever resumes it takes it over.
      const createrID = isResumed && schedule.pauseReason ? sessionOf(request).userID : schedule.createrID
      if (isResumed) requireMakeable(request.server, { ...schedule, createrID })
      // What fell into the pause isn't made up for.
      const next = nextOf(JSON.parse(time) as ReportTime)
      db.update('reportSchedules', ID, { createrID, reportStatus: status, pauseReason: null, ...next })
      pauseIsOver(db, schedule)
      return { success: true }
    },
  )

  app.post(
    '/report/deleteReport/:ID',
    { schema: { params: record<{ ID: Id }>({ ID: id }) } },
    async (request): Promise<Answer> => {
      const { ID } = openSchedule(request, request.params.ID)
      const runs = db.all<{ ID: number }>('SELECT ID FROM reportRuns WHERE scheduleID = ?', ID)
      redirectMails(app, { ID, recipientEmails: '' })
      db.run('DELETE FROM reportSchedules WHERE ID = ?', ID)
      pauseIsOver(db, { ID })
      await Promise.all(runs.map(run => rm(reportFile(app, run), { force: true })))
      return { success: true }
    },
  )

  app.post(
    '/report/reportSchedulerList',
    {
      schema: {
        body: record<ListRequest>(
          {},
          {
            reportType: textOrNull(200),
            quorlID: idOrNothing,
            count: { type: 'integer', minimum: 1, maximum: 1000 },
            outputAs: textOrNull(20),
            reportName: textOrNull(500),
            q: textOrNull(500),
            sort: textOrNull(20),
            first: textOrNull(20),
          },
        ),
      },
    },
    (request): Answer & { reportSchedulerList: ReportSchedule[]; next?: string; showMore: boolean } => {
      const { reportType, count = usualPage, outputAs, reportName, q, sort, first } = request.body
      const from = Number(first) || 0
      const isOpen = openReports(request)
      const rows = db
        .all<ScheduleRow>(
          `SELECT * FROM reportSchedules
           WHERE quorlID IN (SELECT value FROM json_each(?1)) AND (?2 IS NULL OR reportType IN (SELECT value FROM json_each(?2)))
             AND (?3 IS NULL OR outputAs = ?3) AND instr(folded(reportName), folded(?4))
           ORDER BY ${orders.get(sort ?? '') ?? "reportStatus = 'paused' OR nextTime IS NULL, nextTime, ID"}`,
          JSON.stringify(askedHotels(request, request.body.quorlID)),
          reportType ? JSON.stringify(typesOfWord(app, reportType)) : null,
          outputAs || null,
          reportName || q || '',
        )
        .filter(row => isOpen(row, [row.quorlID]))
      const texts = textsForRequest(request)
      const mayEdit = oncePerType((type, quorlID) => mayReport(request, type, quorlID))
      return {
        success: true,
        reportSchedulerList: rows
          .slice(from, from + count)
          .map(row => recordOf(request, row, mayEdit(row.reportType, row.quorlID), texts)),
        next: String(from + count),
        showMore: rows.length > from + count,
      }
    },
  )
}
