import type { PdfRequest } from '../../../api/pdf.ts'
import type { ReportMeta, ReportTime } from '../../../api/reports.ts'
import { nextReport, type DueReport } from '../../../api/reportTimes.ts'
import type { FastifyInstance } from 'fastify'
import { rename, rm, writeFile } from 'node:fs/promises'
import type { Database } from '../../core/data/database.ts'
import { Refusal } from '../../core/requests/refusal.ts'
import { unixNow } from '../../core/time/time.ts'
import { textsFor } from '../../core/texts.ts'
import { makePaper, makeSheet } from '../../entries/reports/makeFile.ts'
import type { PaperReport, TableReport } from '../../entries/reports/report.ts'
import { askedOn } from './asked.ts'
import { deliver } from './deliver.ts'
import { leftOutText, NotHers, openHotels } from './hotels.ts'
import { reportFile } from './reportFile.ts'
import { reportOf } from './reportTypes.ts'
import type { RunRow } from './runRow.ts'
import { scheduleRow, type ScheduleRow } from './schedules.ts'

/** A server that was away for long makes up for the latest of each schedule. */
const mostMissed = 30

/** Writes down each report whose time has come, so that it is made whatever happens next. */
export function writeDueRuns(db: Database, now = unixNow()) {
  const due = db.all<ScheduleRow>("SELECT * FROM reportSchedules WHERE reportStatus = 'active' AND nextTime <= ?", now)
  for (const { ID, time, nextDay, nextTime } of due) {
    const missed: DueReport[] = []
    let next: DueReport | undefined = { day: nextDay!, time: nextTime! }
    while (next && next.time <= now) {
      missed.push(next)
      next = nextReport(JSON.parse(time) as ReportTime, next.day + 1)
    }
    db.transaction(() => {
      for (const { day, time } of missed.slice(-mostMissed)) {
        db.run('INSERT OR IGNORE INTO reportRuns (scheduleID, day, time) VALUES (?, ?, ?)', ID, day, time)
      }
      db.update('reportSchedules', ID, { nextDay: next?.day ?? null, nextTime: next?.time ?? null })
    })
  }
}

async function make(app: FastifyInstance, run: RunRow, schedule: ScheduleRow) {
  const meta = JSON.parse(schedule.meta) as ReportMeta
  const report = reportOf(app, schedule.reportType, schedule.quorlID)
  const asked = askedOn(report, meta, run.day)
  const { reader, quorlIDs, leftOut } = openHotels(app, schedule, report, asked)
  const remark = leftOutText(app.db, leftOut, reader.texts)
  let file: Buffer
  let ending = 'xlsx'
  if ('paper' in report) {
    const page: PdfRequest = { pdfOption: {}, ...asked }
    const paper = await (report as unknown as PaperReport<object>).paper(reader, page)
    file = await makePaper({ ...paper, remark }, reader, page)
    ending = 'pdf'
  } else {
    const table = await (report as unknown as TableReport<object>).table(reader, asked)
    file = await makeSheet({ ...table, remark }, reader)
  }

  const path = reportFile(app, run)
  await writeFile(`${path}.part`, file, { flush: true })
  await rename(`${path}.part`, path)
  app.db.transaction(() => {
    app.db.update('reportRuns', run.ID, {
      state: 'made',
      fileTitle: `${schedule.reportName}.${ending}`,
      quorlIDs: JSON.stringify(quorlIDs),
      leftOut: JSON.stringify(leftOut),
    })
    // Whoever misses one of them later shall know why.
    app.db.update('reportSchedules', schedule.ID, { quorlIDs: JSON.stringify([...quorlIDs, ...leftOut]) })
  })
}

async function finish(app: FastifyInstance, run: RunRow) {
  const schedule = scheduleRow(app.db, run.scheduleID)
  if (!schedule) return
  const fail = (failure: string) => app.db.update('reportRuns', run.ID, { state: 'failed', failure })
  try {
    if (run.state === 'due') await make(app, run, schedule)
    const made = app.db.get<RunRow>('SELECT * FROM reportRuns WHERE ID = ?', run.ID)
    if (made) await deliver(app, made, schedule)
    // Deleted while it was being made.
    else await rm(reportFile(app, run), { force: true })
  } catch (err) {
    const isRefused = err instanceof Refusal
    // What it is about isn't there any more, or not for her.
    const isOver = err instanceof NotHers || (isRefused && [403, 404].includes(err.statusCode))
    const isKnown = isOver || isRefused
    if (!isKnown) app.log.error({ err, scheduleID: schedule.ID }, 'A report failed')
    const { t } = textsFor(app.db, schedule.createrID)
    const reason = isKnown ? (err as Error).message : t('The report could not be made.', 'report')
    fail(reason)
    if (isOver) app.db.update('reportSchedules', schedule.ID, { reportStatus: 'paused', pauseReason: reason })
  }
}

/** So many are made at once: each takes its time in another thread. */
const atOnce = 4

/** Makes what is written down, the oldest first. */
export async function makeReports(app: FastifyInstance, goesOn = () => true) {
  const taken = new Set<number>()
  async function makeNext() {
    while (goesOn()) {
      const run = app.db.get<RunRow>(
        `SELECT * FROM reportRuns WHERE state IN ('due', 'made') AND ID NOT IN (SELECT value FROM json_each(?))
         ORDER BY time, ID LIMIT 1`,
        JSON.stringify([...taken]),
      )
      if (!run) return
      taken.add(run.ID)
      await finish(app, run)
    }
  }
  await Promise.all(Array.from({ length: atOnce }, makeNext))
}
