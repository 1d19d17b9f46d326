import { defaultLanguage } from '../../../api/texts/catalogIDs.ts'
import type { ReportTime } from '../../../api/entries/reports.ts'
import { nextReport, type DueReport } from '../../../api/time/reportTimes.ts'
import type { FastifyInstance } from 'fastify'
import { rm } from 'node:fs/promises'
import type { Database } from '../../core/data/database.ts'
import { noClockBeyond, unixNow } from '../../core/time/time.ts'
import { textsOf } from '../../core/texts.ts'
import { deliver } from './deliver.ts'
import { reportFile } from './reportFile.ts'
import type { RunRow } from './runRow.ts'
import { tellOfPause } from './scheduleKind.ts'
import type { ScheduleRow } from './scheduleRow.ts'
import { nextOf, scheduleRow } from './schedules.ts'
import { whyNot } from './whyNot.ts'

/** A server that was away for long makes up for the latest of each schedule. */
const mostMissed = 30

/** Those of a schedule whose time has come, and the next one after them. */
function dueReports({ time, nextDay, nextTime }: ScheduleRow, now: number) {
  const due: DueReport[] = []
  let next: DueReport | undefined = { day: nextDay!, time: nextTime! }
  while (next && next.time <= now) {
    due.push(next)
    next = nextReport(JSON.parse(time) as ReportTime, next.day + 1)
  }
  return { due: due.slice(-mostMissed), next }
}

/** Most people want theirs at the same minute: so many are written down before others have their turn. */
const slice = 25

/** A clock that was ahead has made the reports of days to come, and none would follow until then. */
function takeBackRunsToCome(db: Database) {
  const { time } = db.get<{ time: number }>('SELECT time FROM reportRuns ORDER BY ID DESC LIMIT 1') ?? { time: 0 }
  if (time <= noClockBeyond()) return
  db.transaction(() => {
    const schedules = db.all<ScheduleRow>(
      'SELECT * FROM reportSchedules WHERE ID IN (SELECT scheduleID FROM reportRuns WHERE time > ?)',
      noClockBeyond(),
    )
    db.run('DELETE FROM reportRuns WHERE time > ?', noClockBeyond())
    for (const { ID, time } of schedules) db.update('reportSchedules', ID, nextOf(JSON.parse(time) as ReportTime))
  })
}

/** Writes down reports whose time has come, so that they are made whatever happens next. Tells whether there may be more. */
export function writeDueRuns(db: Database, now = unixNow()): boolean {
  takeBackRunsToCome(db)
  const schedules = db.all<ScheduleRow>(
    `SELECT * FROM reportSchedules WHERE reportStatus = 'active' AND nextTime <= ? ORDER BY nextTime LIMIT ${slice}`,
    now,
  )
  db.transaction(() => {
    for (const schedule of schedules) {
      const { due, next } = dueReports(schedule, now)
      for (const { day, time } of due) {
        db.run(
          `INSERT OR IGNORE INTO reportRuns (scheduleID, day, time, quorlID, createrID, reportType, meta)
           SELECT ID, ?, ?, quorlID, createrID, reportType, meta FROM reportSchedules WHERE ID = ?`,
          day,
          time,
          schedule.ID,
        )
      }
      db.update('reportSchedules', schedule.ID, { nextDay: next?.day ?? null, nextTime: next?.time ?? null })
    }
  })
  return schedules.length === slice
}

/** When the next report is due, in unix seconds. */
export const nextDue = (db: Database): number | null =>
  db.get<{ time: number | null }>("SELECT min(nextTime) AS time FROM reportSchedules WHERE reportStatus = 'active'")!
    .time

/** Whether somebody has changed since then what is made, or for whom. */
function isOutdated(db: Database, schedule: ScheduleRow): boolean {
  const orderOf = ({ quorlID, createrID, reportName, reportType, outputAs, ...row }: ScheduleRow) =>
    [quorlID, createrID, reportName, reportType, outputAs, row.recipientEmails, row.outputObjectID, row.meta].join('\n')
  const latest = scheduleRow(db, schedule.ID)
  return !!latest && orderOf(latest) !== orderOf(schedule)
}

async function make(app: FastifyInstance, run: RunRow, schedule: ScheduleRow) {
  const { ending, quorlIDs, leftOut } = await app.makeReport(run, schedule)
  if (isOutdated(app.db, schedule)) return
  const { quorlID, createrID, reportType, meta } = schedule
  app.db.transaction(() => {
    app.db.update('reportRuns', run.ID, {
      state: 'made',
      fileTitle: `${schedule.reportName}.${ending}`,
      quorlIDs: JSON.stringify(quorlIDs),
      leftOut: JSON.stringify(leftOut),
      quorlID,
      createrID,
      reportType,
      meta,
    })
    // Whoever misses one of them later shall know why.
    const told = JSON.stringify([...quorlIDs, ...leftOut])
    if (told !== schedule.quorlIDs) app.db.update('reportSchedules', schedule.ID, { quorlIDs: told })
  })
}

/** Tells whether that's all. What failed for no reason that people would understand has another turn, and then its last. */
async function finish(app: FastifyInstance, run: RunRow, isLastTurn = false): Promise<boolean> {
  const schedule = scheduleRow(app.db, run.scheduleID)
  if (!schedule) return true
  const fail = (failure: string) => app.db.update('reportRuns', run.ID, { state: 'failed', failure })
  try {
    if (run.state === 'due') await make(app, run, schedule)
    if (isOutdated(app.db, schedule)) return await finish(app, run, isLastTurn)
    const made = app.db.get<RunRow>('SELECT * FROM reportRuns WHERE ID = ?', run.ID)
    if (made) await deliver(app, made, schedule)
    // Deleted while it was being made.
    else await rm(reportFile(app, run), { force: true })
  } catch (err) {
    // It may have failed for what is no longer so.
    if (isOutdated(app.db, schedule)) return finish(app, run, isLastTurn)
    const known = whyNot(err)
    if (!known) app.log.error({ err, scheduleID: schedule.ID }, 'A report failed')
    if (!known && !isLastTurn) return false
    const { t } = textsOf(defaultLanguage)
    const { reason, isOver } = known ?? { reason: t('The report could not be made.', 'report'), isOver: false }
    fail(reason)
    if (isOver) {
      app.db.transaction(() => {
        const { changes } = app.db.run(
          "UPDATE reportSchedules SET reportStatus = 'paused', pauseReason = ? WHERE ID = ? AND reportStatus = 'active'",
          reason,
          schedule.ID,
        )
        // Another one of those that were missed may have done so already.
        if (changes) tellOfPause(app, schedule)
      })
    }
  }
  return true
}

/** One for each thread in which they are made: whatever ends its thread takes no other report with it. */
export const atOnce = 3
/** Whoever has ordered hundreds leaves a place to the others. */
const ofOnePerson = atOnce - 1

/**
 * Gives what makes all that is written down, the oldest first. Whoever calls it while one takes long sends the others on:
 * they don't wait for that one.
 */
export function reportMaker(app: FastifyInstance, goesOn = () => true) {
  /** With whoever it is for. */
  const underWay = new Map<number, number>()
  /** They have a second turn when nothing else is left to do, and then no other. */
  const failed = new Set<number>()

  function next() {
    const people = Map.groupBy(underWay.values(), ID => ID)
    const served = [...people].flatMap(([ID, all]) => (all.length < ofOnePerson ? [] : ID))
    return app.db.get<RunRow>(
      `SELECT * FROM reportRuns
       WHERE state IN ('due', 'made') AND ID NOT IN (SELECT value FROM json_each(?))
         AND createrID NOT IN (SELECT value FROM json_each(?))
       ORDER BY ID IN (SELECT value FROM json_each(?)), time, ID LIMIT 1`,
      JSON.stringify([...underWay.keys()]),
      JSON.stringify(served),
      JSON.stringify([...failed]),
    )
  }
  async function makeAll() {
    while (goesOn()) {
      const run = next()
      if (!run) return
      underWay.set(run.ID, run.createrID)
      try {
        const isLastTurn = failed.delete(run.ID)
        if (!(await finish(app, run, isLastTurn))) failed.add(run.ID)
      } finally {
        underWay.delete(run.ID)
      }
    }
  }
  return async () => void (await Promise.all(Array.from({ length: atOnce - underWay.size }, makeAll)))
}
