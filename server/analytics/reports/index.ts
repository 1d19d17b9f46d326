import type { FastifyInstance } from 'fastify'
import { createBackgroundLoop } from '../../core/concurrency/backgroundLoop.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { reportDocumentRoutes } from './documents.ts'
import { sweepReports } from './reportFile.ts'
import { reportTypes } from './reportTypes.ts'
import { nextDueTime, reportMaker, createDueRuns } from './runs.ts'
import { reportScheduleRoutes } from './schedules.ts'

/**
 * Routes and scheduled job for reports that are generated at a given time, and sent or stored where users want them.
 */
export function scheduledReports(app: FastifyInstance) {
  reportTypes(app)
  reportScheduleRoutes(app)
  reportDocumentRoutes(app)
  app.addHook('onReady', () => sweepReports(app))
  let isClosing = false
  let timer: NodeJS.Timeout | undefined
  app.addHook('preClose', async () => {
    isClosing = true
    clearTimeout(timer)
  })

  const createRuns = createBackgroundLoop(app, 'Creating report runs', () => createDueRuns(app.db))
  const makeReports = reportMaker(app, () => !isClosing)
  async function makeDueReports() {
    await createRuns()
    try {
      await makeReports()
    } catch (err) {
      app.log.error({ err }, 'Generating reports failed')
    }
  }
  everyMinute(app, 'Generating reports', () => {
    void makeDueReports()
    // Run reports exactly when they are due, instead of when this job happens to run.
    const delaySeconds = (nextDueTime(app.db) ?? Infinity) - unixNow()
    clearTimeout(timer)
    const isDueSoon = delaySeconds > 0 && delaySeconds <= secondsPerMinute
    if (isDueSoon) timer = setTimeout(() => void makeDueReports(), delaySeconds * 1000).unref()
  })
}
