import type { Id } from '../api/common.ts'
import type { ListSearchAnswer, SearchAnswer, SearchRequest } from '../api/search.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from './core/access.ts'
import type { Database } from './core/database.ts'
import { visibleQuorls } from './core/directory.ts'
import { momentOf, readDay } from './core/localTime.ts'
import { timezoneOf } from './core/people.ts'
import { id, record, text, textOrNull } from './core/schemas.ts'
import { findPlaces } from './search/find.ts'
import { hitsOf, listRecordsOf, openerFor } from './search/hits.ts'
import { followChanges } from './search/searchIndex.ts'
import { typedWords } from './search/words.ts'
import { toolsOf } from './tasks/kinds.ts'

const word = { anyOf: [text(60), { type: 'integer' }, { type: 'null' }] }
const body = record(
  {},
  {
    ...{ q: text(1000), type: word, first: word, quorlID: { anyOf: [id, { type: 'null' }, { const: '' }] } },
    ...{ sort: textOrNull(20), periodStart: textOrNull(20), periodEnd: textOrNull(20) },
  },
)

/** One search over all entries and people. */
export function sphinxSearch(app: FastifyInstance) {
  const { db } = app

  app.post<{ Body: SearchRequest }>(
    '/sphinxSearch.json',
    { schema: { body } },
    (request): SearchAnswer | ListSearchAnswer => {
      const { q = '', type, quorlID, sort, first, listingObj, ...period } = request.body
      const session = sessionOf(request)
      const { open } = visibleQuorls(db, session)
      const quorlIDs = quorlID ? open.filter(ID => ID === Number(quorlID)) : open
      const typed = typedWords(q)
      if (!typed.length || !quorlIDs.length) return { success: true, texts: [], results: [], showMore: false }

      // A change that was a single statement had no transaction that would have told the index.
      followChanges(db)
      const wish = {
        ...{ text: q, typed, quorlIDs, byTime: sort === 'time', first: first ? String(first) : undefined },
        list: type ? listOf(db, type) : undefined,
        period: periodOf(timezoneOf(db, session.userID), period),
      }
      const { found, ...page } = findPlaces(db, wish, openerFor(db, session, quorlIDs))
      if (listingObj) return { success: true, results: listRecordsOf(db, session.userID, found), ...page }
      return { success: true, texts: [], results: hitsOf(db, found, typed), ...page }
    },
  )
}

/** By the number that requests name them with. */
const lists: Record<Id, string> = {
  ...{ 1: 'handover', 2: 'idea', 3: 'news', 4: 'article', 5: 'user', 9: 'tasks', 10: 'repair', 11: 'calendar' },
  ...{ 12: 'guest', 13: 'article' },
}

/** A tool has a number of its own. */
function listOf(db: Database, type: Id): string {
  const tool = toolsOf(db).find(
    one => String(one.v2_tasks_type === 'TOOL1' ? 14 : (one.searchType ?? one.v2_tasks_type)) === String(type),
  )
  return lists[type] ?? tool?.v2_tasks_type ?? 'none'
}

/** From the first day's midnight to that after the last one. */
function periodOf(timezone: string, { periodStart, periodEnd }: Pick<SearchRequest, 'periodStart' | 'periodEnd'>) {
  const [start, end] = [readDay(periodStart), readDay(periodEnd)]
  const midnight = (day: number) => momentOf({ day, seconds: 0 }, timezone)
  return {
    start: start === undefined ? undefined : midnight(start),
    end: end === undefined ? undefined : midnight(end + 1),
  }
}
