import type { FastifyInstance } from 'fastify'
import { activityTableRoutes } from './activity.ts'
import { clusterRoutes } from './clusters.ts'
import { entryCharts } from './entries/index.ts'
import { registerMetricReports } from './exports/metricReports.ts'
import { metricExportRoutes } from './exports/metricsExport.ts'
import { analysableHotelRoutes } from './members.ts'
import { scheduledReports } from './reports/index.ts'
import { roomStatistics } from './rooms/index.ts'
import { metricTableRoutes } from './statistics.ts'

/** Routes for metrics, their exports, clusters and scheduled reports. */
export function analytics(app: FastifyInstance) {
  for (const routes of [
    activityTableRoutes,
    clusterRoutes,
    entryCharts,
    metricExportRoutes,
    registerMetricReports,
    analysableHotelRoutes,
    roomStatistics,
    scheduledReports,
    metricTableRoutes,
  ]) {
    routes(app)
  }
}
