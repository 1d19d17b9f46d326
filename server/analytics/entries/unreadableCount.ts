import type { UnreadableAnswer } from '../../../api/analytics/entryCharts.ts'
import type { TaskListRequest } from '../../../api/tasks/tasks.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../../core/org/access.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { countUnreadable } from '../../tasks/lists/findTasks.ts'
import { listRequest } from '../../tasks/lists/listFilters.ts'
import { listReaderOf } from '../../tasks/lists/listSources.ts'
import { allDays } from '../requests.ts'
import { requireEntries } from './requireEntries.ts'
import { familyOf } from './families.ts'

/**
 * Route that returns how many entries the metrics include, but the user's list doesn't, because they are private. Only
 * for users who may see the metrics.
 */
export function unreadableCountRoutes(app: FastifyInstance) {
  const { db } = app
  const properties = { type: stringSchema(60, 1), quorlID: idSchema }
  const body = { ...objectSchema(properties), properties: { ...listRequest.properties, ...properties } }
  app.post<{ Body: TaskListRequest & { type: string } }>(
    '/tmStatistic/unreadableCount',
    { schema: { body } },
    (request): UnreadableAnswer => {
      const { type, ...filters } = request.body
      const quorlID = Number(filters.quorlID)
      requireEntries(request, quorlID, type, allDays)
      const { list } = familyOf(db, type, quorlID)!
      const reader = listReaderOf(db, sessionOf(request), list)
      return { success: true, count: countUnreadable(db, list, reader, filters) }
    },
  )
}
