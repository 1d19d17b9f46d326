import type { FastifyInstance } from 'fastify'
import { makeReport } from './analytics/reports/makeReport.ts'
import type { RunRow } from './analytics/reports/runRow.ts'
import type { ScheduleRow } from './analytics/reports/scheduleRow.ts'
import { whyNot } from './analytics/reports/whyNot.ts'
import { createReadingApp } from './readingApp.ts'
import type { Settings } from './settings.ts'

// The thread in which reports are made.

let app: Promise<FastifyInstance> | undefined

/** What refuses it is told as data, since an error loses its kind on the way. */
export async function make(settings: Settings, run: RunRow, schedule: ScheduleRow) {
  app ??= createReadingApp(settings)
  try {
    return { made: await makeReport(await app, run, schedule) }
  } catch (err) {
    const refused = whyNot(err)
    if (refused) return { refused }
    throw err
  }
}
