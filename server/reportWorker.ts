import type { FastifyInstance } from 'fastify'
import { makeReport } from './analytics/reports/makeReport.ts'
import type { RunRow } from './analytics/reports/runRow.ts'
import type { ScheduleRow } from './analytics/reports/scheduleRow.ts'
import { explainError } from './analytics/reports/explainError.ts'
import { createReadOnlyApp } from './readOnlyApp.ts'
import type { Settings } from './settings.ts'

// Worker thread that renders reports.

let app: Promise<FastifyInstance> | undefined

/**
 * Creates the file of a report. Returns expected errors as data, since errors lose their class on the way to the main
 * thread.
 */
export async function make(settings: Settings, run: RunRow, schedule: ScheduleRow) {
  app ??= createReadOnlyApp(settings)
  try {
    return { made: await makeReport(await app, run, schedule) }
  } catch (err) {
    const refused = explainError(err)
    if (refused) return { refused }
    throw err
  }
}
