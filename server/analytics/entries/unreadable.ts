import type { UnreadableAnswer } from '../../../api/analytics/entryCharts.ts'
import type { TaskListRequest } from '../../../api/tasks/tasks.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../../core/house/access.ts'
import { id, record, text } from '../../core/requests/schemas.ts'
import { countUnreadable } from '../../tasks/lists/findTasks.ts'
import { listRequest } from '../../tasks/lists/listFilters.ts'
import { readerOf } from '../../tasks/lists/listSources.ts'
import { always } from '../requests.ts'
import { askedEntries } from './asked.ts'
import { familyOf } from './families.ts'

/** Figures count private entries, too: how many of them are missing in a list, for whoever may see the figures. */
export function unreadable(app: FastifyInstance) {
  const { db } = app
  const asked = { type: text(60, 1), quorlID: id }
  const body = { ...record(asked), properties: { ...listRequest.properties, ...asked } }
  app.post<{ Body: TaskListRequest & { type: string } }>(
    '/tmStatistic/unreadableCount',
    { schema: { body } },
    (request): UnreadableAnswer => {
      const { type, ...wish } = request.body
      const quorlID = Number(wish.quorlID)
      askedEntries(request, quorlID, type, always)
      const { list } = familyOf(db, type, quorlID)!
      return { success: true, count: countUnreadable(db, list, readerOf(db, sessionOf(request), list), wish) }
    },
  )
}
