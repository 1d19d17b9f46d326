import type { FastifyInstance } from 'fastify'
import { createBackgroundLoop, runNextStep } from '../../core/concurrency/backgroundLoop.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { planToday } from '../../operations/planning/planDay.ts'
import { roomProgressRoutes } from './progress.ts'
import { sumNextDay } from './sumNextDay.ts'
import { workDurationRoutes } from './workDurations.ts'

/**
 * Registers the routes for the progress of rooms and the time spent on them, and the scheduled job that sums up each
 * day.
 */
export function roomStatistics(app: FastifyInstance) {
  roomProgressRoutes(app)
  workDurationRoutes(app)
  // Plan the day first: without a plan it can't be summed up.
  const goOn = createBackgroundLoop(app, 'Summing up room days', () =>
    runNextStep([planToday, sumNextDay], step => step(app.db)),
  )
  everyMinute(app, 'Summing up room days', () => void goOn())
}
