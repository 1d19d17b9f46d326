import type { FastifyInstance } from 'fastify'
import { inSteps } from '../core/aside/inSteps.ts'
import { everyMinute } from '../core/time/everyMinute.ts'
import { planToday } from '../operations/planning/planDay.ts'
import { activity } from './activity.ts'
import { areas } from './areas.ts'
import { entryCharts } from './entries/index.ts'
import { members } from './members.ts'
import { scheduledReports } from './reports/index.ts'
import { sumNextDay } from './rooms/sumNextDay.ts'
import { statistics } from './statistics.ts'

/** What hotels are measured by. */
export function analytics(app: FastifyInstance) {
  for (const routes of [activity, areas, entryCharts, members, scheduledReports, statistics]) routes(app)
  // A day that nobody has begun can't be summed, either.
  const goOn = inSteps(app, 'Summing the days', () => planToday(app.db) || sumNextDay(app.db))
  everyMinute(app, 'Summing the days', () => void goOn())
}
