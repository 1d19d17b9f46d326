import type { FastifyInstance } from 'fastify'
import { activity } from './activity.ts'
import { areas } from './clusters.ts'
import { entryCharts } from './entries/index.ts'
import { figureReports } from './exports/metricReports.ts'
import { figureExports } from './exports/metricsExport.ts'
import { members } from './members.ts'
import { scheduledReports } from './reports/index.ts'
import { roomStatistics } from './rooms/index.ts'
import { statistics } from './statistics.ts'

/** Routes for metrics, their exports, clusters and scheduled reports. */
export function analytics(app: FastifyInstance) {
  for (const routes of [
    activity,
    areas,
    entryCharts,
    figureExports,
    figureReports,
    members,
    roomStatistics,
    scheduledReports,
    statistics,
  ]) {
    routes(app)
  }
}
