import type { FastifyInstance } from 'fastify'
import { inSteps, nextStep } from '../../core/aside/inSteps.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { planToday } from '../../operations/planning/planDay.ts'
import { progress } from './progress.ts'
import { sumNextDay } from './sumNextDay.ts'
import { workDurations } from './workDurations.ts'

/** How far the rooms are, and what their days came to. */
export function roomStatistics(app: FastifyInstance) {
  progress(app)
  workDurations(app)
  // A day that nobody has begun can't be summed, either.
  const goOn = inSteps(app, 'Summing the days', () => nextStep([planToday, sumNextDay], step => step(app.db)))
  everyMinute(app, 'Summing the days', () => void goOn())
}
