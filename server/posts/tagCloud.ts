import type { TagCloud } from '../../api/settings.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../core/access.ts'
import { visibleQuorls } from '../core/directory.ts'
import { mayReadNews } from './newsKind.ts'

/** The tags of the entries that a person may read, with their numbers. */
export function tagCloud(app: FastifyInstance) {
  app.get('/news/getTagCloud', (request): TagCloud => {
    const session = sessionOf(request)
    const rows = app.db.all<{ tags: string }>(
      `SELECT tags FROM news
       WHERE tags != '' AND quorlID IN (SELECT value FROM json_each(?2)) AND ${mayReadNews}`,
      session.userID,
      JSON.stringify(visibleQuorls(app.db, session).open),
    )
    const tags = Map.groupBy(
      rows.flatMap(row => row.tags.split(',')),
      tag => tag.trim(),
    )
    tags.delete('')
    return { success: true, tagCloud: Object.fromEntries([...tags].map(([tag, uses]) => [tag, uses.length])) }
  })
}
