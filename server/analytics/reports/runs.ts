import { defaultLanguage } from '../../../api/texts/catalogIDs.ts'
import type { ReportTime } from '../../../api/entries/reports.ts'
import { nextReport, type DueReport } from '../../../api/time/reportTimes.ts'
import type { FastifyInstance } from 'fastify'
import { rm } from 'node:fs/promises'
import type { Database } from '../../core/data/database.ts'
import { latestPlausibleTime, unixNow } from '../../core/time/time.ts'
import { textsOf } from '../../core/texts.ts'
import { deliver } from './deliver.ts'
import { reportFile } from './reportFile.ts'
import type { RunRow } from './runRow.ts'
import { notifyPaused } from './scheduleKind.ts'
import type { ScheduleRow } from './scheduleRow.ts'
import { nextOf, scheduleRow } from './schedules.ts'
import { explainError } from './explainError.ts'

/** After a long downtime, the server catches up on this many runs of each schedule. */
const maxMissedRuns = 30

/** Returns the runs of a schedule that are due, and the next one after them. */
function dueReports({ time, nextDay, nextTime }: ScheduleRow, now: number) {
  const dueRuns: DueReport[] = []
  let next: DueReport | undefined = { day: nextDay!, time: nextTime! }
  while (next && next.time <= now) {
    dueRuns.push(next)
    next = nextReport(JSON.parse(time) as ReportTime, next.day + 1)
  }
  return { dueRuns: dueRuns.slice(-maxMissedRuns), next }
}

/**
 * Number of reports that are queued at a time. Most reports are due at the same minute, and other work has to continue
 * between the batches.
 */
const batchSize = 25

/**
 * Deletes runs of future days, which were created while the system clock was ahead. Otherwise no reports would be
 * created until that day.
 */
function deleteFutureRuns(db: Database) {
  const lastRun = db.get<{ time: number }>('SELECT time FROM reportRuns ORDER BY ID DESC LIMIT 1')
  if (!lastRun || lastRun.time <= latestPlausibleTime()) return
  db.transaction(() => {
    const schedules = db.all<ScheduleRow>(
      'SELECT * FROM reportSchedules WHERE ID IN (SELECT scheduleID FROM reportRuns WHERE time > ?)',
      latestPlausibleTime(),
    )
    db.run('DELETE FROM reportRuns WHERE time > ?', latestPlausibleTime())
    for (const { ID, time } of schedules) db.update('reportSchedules', ID, nextOf(JSON.parse(time) as ReportTime))
  })
}

/** Stores the report runs that are due, so that no crash can lose them. Returns true if there may be more. */
export function createDueRuns(db: Database, now = unixNow()): boolean {
  deleteFutureRuns(db)
  const schedules = db.all<ScheduleRow>(
    `SELECT * FROM reportSchedules WHERE reportStatus = 'active' AND nextTime <= ? ORDER BY nextTime LIMIT ${batchSize}`,
    now,
  )
  db.transaction(() => {
    for (const schedule of schedules) {
      const { dueRuns, next } = dueReports(schedule, now)
      for (const { day, time } of dueRuns) {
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
  return schedules.length === batchSize
}

/** Returns when the next report is due, in Unix seconds. */
export function nextDueTime(db: Database): number | null {
  const next = db.get<{ time: number | null }>(
    "SELECT min(nextTime) AS time FROM reportSchedules WHERE reportStatus = 'active'",
  )!
  return next.time
}

/** Whether the contents or recipients of a schedule have changed since it was loaded. */
function isOutdated(db: Database, schedule: ScheduleRow): boolean {
  const fingerprintOf = ({ quorlID, createrID, reportName, reportType, outputAs, ...row }: ScheduleRow) =>
    [quorlID, createrID, reportName, reportType, outputAs, row.recipientEmails, row.outputObjectID, row.meta].join('\n')
  const latest = scheduleRow(db, schedule.ID)
  return !!latest && fingerprintOf(latest) !== fingerprintOf(schedule)
}

/** Generates the file of a run, and marks it as made, unless the schedule has changed in the meantime. */
async function generateFile(app: FastifyInstance, run: RunRow, schedule: ScheduleRow) {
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
    // Store the hotels, so that a later run can name those that are missing.
    const coveredJson = JSON.stringify([...quorlIDs, ...leftOut])
    if (coveredJson !== schedule.quorlIDs) app.db.update('reportSchedules', schedule.ID, { quorlIDs: coveredJson })
  })
}

/**
 * Generates the file of a report run, and delivers it. Returns false if the run has to be retried, which happens once
 * after an unexpected error.
 */
async function generateAndDeliver(app: FastifyInstance, run: RunRow, isLastAttempt = false): Promise<boolean> {
  const { db } = app
  const schedule = scheduleRow(db, run.scheduleID)
  if (!schedule) return true
  try {
    if (run.state === 'due') await generateFile(app, run, schedule)
    if (isOutdated(db, schedule)) return await generateAndDeliver(app, run, isLastAttempt)
    const finishedRun = db.get<RunRow>('SELECT * FROM reportRuns WHERE ID = ?', run.ID)
    if (finishedRun) await deliver(app, finishedRun, schedule)
    // The run was deleted while its file was generated.
    else await rm(reportFile(app, run), { force: true })
    return true
  } catch (err) {
    // If the settings have changed meanwhile, the old ones may have caused the error: try again with the new ones.
    if (isOutdated(db, schedule)) return generateAndDeliver(app, run, isLastAttempt)

    const explainedError = explainError(err)
    if (!explainedError) {
      app.log.error({ err, scheduleID: schedule.ID }, 'Report failed')
      if (!isLastAttempt) return false
    }
    const { t } = textsOf(defaultLanguage)
    const reason = explainedError?.reason ?? t('The report could not be created.', 'report')
    db.update('reportRuns', run.ID, { state: 'failed', failure: reason })
    if (explainedError?.isOver) pauseSchedule(app, schedule, reason)
    return true
  }
}

/** Pauses a schedule whose next runs would fail, too, and notifies the users concerned. */
function pauseSchedule(app: FastifyInstance, schedule: ScheduleRow, reason: string) {
  const { db } = app
  db.transaction(() => {
    const { changes } = db.run(
      "UPDATE reportSchedules SET reportStatus = 'paused', pauseReason = ? WHERE ID = ? AND reportStatus = 'active'",
      reason,
      schedule.ID,
    )
    // Notify them only once: another missed run may have paused the schedule already.
    if (changes) notifyPaused(app, schedule)
  })
}

/** Maximum number of reports in progress. Each has its own worker thread, so a crash affects no other report. */
export const maxReportsInProgress = 3
/**
 * Maximum number of reports in progress for one user, so that a user with hundreds of reports leaves a slot for others.
 */
const maxPerCreator = maxReportsInProgress - 1

/**
 * Returns a function that generates and delivers all pending report runs, oldest first. If it is called again while a
 * run takes long, it continues with the others.
 */
export function reportMaker(app: FastifyInstance, shouldContinue = () => true) {
  /** Runs in progress: the user ID of the creator by the ID of the run. */
  const creatorsInProgress = new Map<number, number>()
  /** Failed runs, which are retried once when nothing else is left. */
  const failedRuns = new Set<number>()

  function findNextRun() {
    const creatorIDs = [...creatorsInProgress.values()]
    const countRunsOf = (creatorID: number) => creatorIDs.filter(ID => ID === creatorID).length
    const creatorsAtLimit = creatorIDs.filter(ID => countRunsOf(ID) >= maxPerCreator)
    return app.db.get<RunRow>(
      `SELECT * FROM reportRuns
       WHERE state IN ('due', 'made') AND ID NOT IN (SELECT value FROM json_each(?))
         AND createrID NOT IN (SELECT value FROM json_each(?))
       ORDER BY ID IN (SELECT value FROM json_each(?)), time, ID LIMIT 1`,
      JSON.stringify([...creatorsInProgress.keys()]),
      JSON.stringify(creatorsAtLimit),
      JSON.stringify([...failedRuns]),
    )
  }

  async function processQueue() {
    while (shouldContinue()) {
      const run = findNextRun()
      if (!run) return
      creatorsInProgress.set(run.ID, run.createrID)
      try {
        const isLastAttempt = failedRuns.delete(run.ID)
        const isFinished = await generateAndDeliver(app, run, isLastAttempt)
        if (!isFinished) failedRuns.add(run.ID)
      } finally {
        creatorsInProgress.delete(run.ID)
      }
    }
  }

  return async () => {
    const freeSlots = maxReportsInProgress - creatorsInProgress.size
    await Promise.all(Array.from({ length: freeSlots }, processQueue))
  }
}
