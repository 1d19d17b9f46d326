import type { FastifyInstance } from 'fastify'
import { inSteps } from '../../core/aside/inSteps.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { minute, unixNow } from '../../core/time/time.ts'
import { reportDocuments } from './documents.ts'
import { sweepReports } from './reportFile.ts'
import { reportTypes } from './reportTypes.ts'
import { nextDue, reportMaker, writeDueRuns } from './runs.ts'
import { reportSchedules } from './schedules.ts'

/** Files that are made by themselves at their time, and taken to where people want them. */
export function scheduledReports(app: FastifyInstance) {
  for (const routes of [reportTypes, reportSchedules, reportDocuments]) routes(app)
  app.addHook('onReady', () => sweepReports(app))
  let isOver = false
  let timer: NodeJS.Timeout | undefined
  app.addHook('preClose', async () => {
    isOver = true
    clearTimeout(timer)
  })

  const goOn = inSteps(app, 'Writing down due reports', () => writeDueRuns(app.db))
  const makeReports = reportMaker(app, () => !isOver)
  async function make() {
    await goOn()
    try {
      await makeReports()
    } catch (err) {
      app.log.error({ err }, 'Making reports failed')
    }
  }
  everyMinute(app, 'Making reports', () => {
    void make()
    // Whoever wants hers at half past six has it then, whenever this clock ticks.
    const wait = (nextDue(app.db) ?? Infinity) - unixNow()
    clearTimeout(timer)
    if (wait > 0 && wait <= minute) timer = setTimeout(() => void make(), wait * 1000).unref()
  })
}
