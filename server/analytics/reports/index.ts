import type { FastifyInstance } from 'fastify'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { reportQueue } from './queue.ts'
import { reportTypes } from './reportTypes.ts'
import { makeReports, writeDueRuns } from './runs.ts'
import { reportSchedules } from './schedules.ts'

/** Files that are made by themselves at their time, and taken to where people want them. */
export function scheduledReports(app: FastifyInstance) {
  for (const routes of [reportTypes, reportSchedules, reportQueue]) routes(app)
  let isAtIt = false
  let isOver = false
  app.addHook('preClose', async () => void (isOver = true))
  async function goOn() {
    if (isAtIt) return
    isAtIt = true
    try {
      await makeReports(app, () => !isOver)
    } catch (err) {
      app.log.error({ err }, 'Making reports failed')
    } finally {
      isAtIt = false
    }
  }
  everyMinute(app, 'Making reports', () => {
    writeDueRuns(app.db)
    void goOn()
  })
}
