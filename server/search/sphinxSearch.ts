import type { ListSearchAnswer, SearchAnswer } from '../../api/tasks/search.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../core/org/access.ts'
import { hitsOf, listRecordsOf } from './hits.ts'
import { search, searchRequest } from './search.ts'

/** The search over all entries and users. */
export function searchRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/sphinxSearch.json',
    { schema: { body: searchRequest } },
    async (request): Promise<SearchAnswer | ListSearchAnswer> => {
      const session = sessionOf(request)
      const { typed, found, isGuess, ...page } = await search(db, session, request.body)
      // A search in one list returns the records of that list. A search in all lists returns hits, since their records
      // differ.
      if (request.body.listingObj && request.body.type) {
        return { success: true, results: listRecordsOf(db, session.userID, found), ...page }
      }
      const hits = await hitsOf(db, found, typed)
      const results = isGuess ? hits.map(hit => ({ ...hit, isGuess })) : hits
      return { success: true, texts: [], results, ...page }
    },
  )
}
