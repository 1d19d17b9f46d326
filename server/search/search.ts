import type { Id } from '../../api/common.ts'
import { allAreas, searchNumberOf } from '../../api/org/entryTypes.ts'
import type { SearchRequest } from '../../api/tasks/search.ts'
import type { Session } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/org/directory.ts'
import { timezoneOf } from '../core/org/people.ts'
import { toolsOf } from '../core/org/tools.ts'
import {
  optionalIdSchema,
  objectSchema,
  scalarSchema,
  stringSchema,
  nullableStringSchema,
} from '../core/requests/schemas.ts'
import { periodOf } from '../core/time/period.ts'
import { findEntries, type ResultPage } from './find.ts'
import { listRecordsOf, createHitLoader, type Found } from './hits.ts'
import { updateSearchIndex } from './searchIndex.ts'
import { typedWords, withoutHyphens, type TypedWord } from './words.ts'

const word = { anyOf: [stringSchema(60), { type: 'integer' }, { type: 'null' }] }
export const searchRequest = objectSchema<SearchRequest>(
  {},
  {
    q: stringSchema(1000),
    type: word,
    first: word,
    quorlID: optionalIdSchema,
    sort: nullableStringSchema(20),
    periodStart: nullableStringSchema(20),
    periodEnd: nullableStringSchema(20),
    listingObj: scalarSchema,
  },
)

interface FoundPage extends ResultPage<Found> {
  typed: TypedWord[]
}

/** Searches for entries and users, and returns a page of those that the user can read. */
export async function search(
  db: Database,
  session: Session,
  request: SearchRequest,
  list = request.type ? listByNumber(db, request.type) : undefined,
): Promise<FoundPage> {
  const { q = '', quorlID, sort, first, listingObj, ...period } = request
  // Chinese and Japanese keyboards also type digits and letters in full width.
  const normalizedText = withoutHyphens(q.normalize('NFKC'))
  const { accessibleIDs } = visibleQuorls(db, session)
  const quorlIDs = quorlID ? accessibleIDs.filter(ID => ID === Number(quorlID)) : accessibleIDs
  const typed = typedWords(normalizedText)
  if (!typed.length || !quorlIDs.length) return { typed, found: [], showMore: false }

  // Update the index now, since changes that were made without a transaction haven't done it yet.
  db.tryToWrite(() => void updateSearchIndex(db))
  const query = {
    text: normalizedText,
    typed,
    quorlIDs,
    byTime: sort === 'time',
    // Lists only show exact matches, since they can't mark similar ones.
    mayGuess: !listingObj,
    first: first ? String(first) : undefined,
    list,
    period: periodOf(timezoneOf(db, session.userID), period),
  }
  // If similar words were found, the result also contains these, so that they are highlighted.
  return { typed, ...(await findEntries(db, query, createHitLoader(db, session, quorlIDs))) }
}

/** Searches a list page by page, and yields its records. Stops after about `maxCount` records. */
export async function* searchList(
  db: Database,
  session: Session,
  request: SearchRequest,
  maxCount: number,
  list?: string,
) {
  let page: Pick<FoundPage, 'next' | 'showMore'> = { showMore: true }
  for (let count = 0; page.showMore && count < maxCount;) {
    const { found, ...rest } = await search(db, session, { ...request, listingObj: true, first: page.next }, list)
    yield listRecordsOf(db, session.userID, found)
    count += found.length
    page = rest
  }
}

/** The number under which the app searches for translations of an article. */
const translationSearch = '13'

/** Returns the name of the list that a search request refers to by number. Custom tools have numbers of their own. */
function listByNumber(db: Database, type: Id): string {
  if (String(type) === translationSearch) return 'article'
  const isRequested = (listNumber: Id | undefined) => String(listNumber) === String(type)
  const [area] = allAreas.find(([, { search }]) => isRequested(search)) ?? []
  if (area === 'task') return 'tasks'
  if (area) return area
  const tool = toolsOf(db).find(tool => isRequested(searchNumberOf(tool)))
  // A name that no list has, so that nothing is found.
  return tool?.v2_tasks_type ?? 'none'
}
