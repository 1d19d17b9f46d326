import type { FastifyInstance } from 'fastify'
import { completionRoutes } from './completion.ts'
import { doneTimeRoutes } from './doneTimes.ts'
import { countByNodeRoutes } from './nodes.ts'
import { countOverTimeRoutes } from './overTime.ts'
import { countByPriorityRoutes } from './priorities.ts'
import { countByStateRoutes } from './states.ts'
import { unreadableCountRoutes } from './unreadableCount.ts'
import { freeTextExportRoutes } from './freeTextExport.ts'

/** Routes for charts about tasks, repairs, guest requests and custom tools. */
export function entryCharts(app: FastifyInstance) {
  countOverTimeRoutes(app)
  countByPriorityRoutes(app)
  doneTimeRoutes(app)
  countByStateRoutes(app)
  countByNodeRoutes(app)
  freeTextExportRoutes(app)
  completionRoutes(app)
  unreadableCountRoutes(app)
}
