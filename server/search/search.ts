import type { Id } from '../../api/common.ts'
import { allAreas, searchNumberOf } from '../../api/house/entryTypes.ts'
import type { SearchRequest } from '../../api/tasks/search.ts'
import type { Session } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import { visibleQuorls } from '../core/house/directory.ts'
import { timezoneOf } from '../core/house/people.ts'
import { toolsOf } from '../core/house/tools.ts'
import { idOrNothing, record, single, text, textOrNull } from '../core/requests/schemas.ts'
import { periodOf } from '../core/time/period.ts'
import { findPlaces } from './find.ts'
import { listRecordsOf, openerFor, type Found } from './hits.ts'
import { followChanges } from './searchIndex.ts'
import { typedWords, withoutHyphens, type TypedWord } from './words.ts'

const word = { anyOf: [text(60), { type: 'integer' }, { type: 'null' }] }
export const searchRequest = record<SearchRequest>(
  {},
  {
    q: text(1000),
    type: word,
    first: word,
    quorlID: idOrNothing,
    sort: textOrNull(20),
    periodStart: textOrNull(20),
    periodEnd: textOrNull(20),
    listingObj: single,
  },
)

interface FoundPage {
  typed: TypedWord[]
  found: Found[]
  next?: string
  showMore: boolean
  /** Nothing has all the words as they were typed. */
  isGuess?: boolean
}

/** A page of what somebody may know of and has these words. */
export async function search(
  db: Database,
  session: Session,
  request: SearchRequest,
  list = request.type ? listOf(db, request.type) : undefined,
): Promise<FoundPage> {
  const { q = '', quorlID, sort, first, listingObj, ...period } = request
  // In Japan and China, digits and letters are also typed as wide as all others.
  const wanted = withoutHyphens(q.normalize('NFKC'))
  const { open } = visibleQuorls(db, session)
  const quorlIDs = quorlID ? open.filter(ID => ID === Number(quorlID)) : open
  const typed = typedWords(wanted)
  if (!typed.length || !quorlIDs.length) return { typed, found: [], showMore: false }

  // A change that was a single statement had no transaction that would have told the index.
  db.whenPossible(() => void followChanges(db))
  const wish = {
    text: wanted,
    typed,
    quorlIDs,
    byTime: sort === 'time',
    // A list has no place to say that they are guesses.
    mayGuess: !listingObj,
    first: first ? String(first) : undefined,
    list,
    period: periodOf(timezoneOf(db, session.userID), period),
  }
  return { typed, ...(await findPlaces(db, wish, openerFor(db, session, quorlIDs))) }
}

/** The list records of all pages, up to about `most`. */
export async function* searchList(db: Database, session: Session, request: SearchRequest, most: number, list?: string) {
  let page: Pick<FoundPage, 'next' | 'showMore'> = { showMore: true }
  for (let count = 0; page.showMore && count < most;) {
    const { found, ...rest } = await search(db, session, { ...request, listingObj: true, first: page.next }, list)
    yield listRecordsOf(db, session.userID, found)
    count += found.length
    page = rest
  }
}

/** Looks for articles that say the same in another language. */
const searchForLanguages = '13'

/** The list that requests name by its number. Tools have numbers of their own. */
function listOf(db: Database, type: Id): string {
  if (String(type) === searchForLanguages) return 'article'
  const isMeant = (number: Id | undefined) => String(number) === String(type)
  const [area] = allAreas.find(([, { search }]) => isMeant(search)) ?? []
  if (area) return area === 'task' ? 'tasks' : area
  return toolsOf(db).find(tool => isMeant(searchNumberOf(tool)))?.v2_tasks_type ?? 'none'
}
