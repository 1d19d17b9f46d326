import { yieldToEventLoop } from '../core/concurrency/yieldToEventLoop.ts'
import type { Database } from '../core/data/database.ts'
import { HttpError } from '../core/httpError.ts'
import type { EntryRef } from '../entries/entry.ts'
import { createAttempt, scopeTerms, type Period, type RankedQuery, type SearchQuery } from './attempts.ts'
import { firstID } from './searchIndex.ts'
import type { TypedWord } from './words.ts'

const pageSize = 25
/**
 * Batch size for the queries after the first one, if the user can't read all hits. A larger batch takes about as long.
 */
const largeBatchSize = 100
/** Maximum number of hits to check. Users who can read next to nothing get a short page instead of a long wait. */
const maxCheckedHits = 1000

/** Later than any entry, in Unix seconds. */
const latestTime = 2 ** 32

/** Where a page of results starts. Clients get it as text: "0.4.123" means attempt 0, query 4, below row ID 123. */
interface Position {
  /** The number of the attempt: see `findEntries`. */
  attempt: number
  /** The index of the query in this attempt. */
  queryIndex: number
  /** The hits of this query come by descending row ID. The next one has a lower ID than this. */
  before: number
}

/** Higher than any row ID in the search index. */
const endID = firstID(latestTime)

const startOfQuery = (attempt: number, queryIndex: number): Position => ({ attempt, queryIndex, before: endID })

export interface ResultPage<Found> {
  found: Found[]
  showMore: boolean
  /** Where the following page starts. */
  next?: string
  /** The words to highlight in the results: those that the user has typed, or similar ones. */
  typed?: TypedWord[]
  /** Whether these are only similar results, because no entry contains all words as they were typed. */
  isGuess?: boolean
}

/**
 * Returns a page of hits. `open` returns undefined for those that the user can't read. There are up to three attempts,
 * and the first one with any hits wins:
 *
 * 0. All typed words: see `rankedQueries`.
 * 1. Words that may have been meant, since one may be mistyped: see `guessWords`.
 * 2. All typed words but one: see `withoutOneWord`.
 */
export async function findEntries<Found>(
  db: Database,
  query: SearchQuery,
  open: (entryRef: EntryRef) => Found | undefined,
): Promise<ResultPage<Found>> {
  // Further pages continue the attempt of the first one.
  if (query.first) return readPage(db, query, parsePosition(query.first), open)
  for (const attempt of [0, 1, 2]) {
    const page = await readPage(db, query, startOfQuery(attempt, 0), open)
    if (page.found.length > 0 || page.showMore) return page
  }
  return { found: [], showMore: false }
}

/** Returns the page that starts at this position. */
async function readPage<Found>(
  db: Database,
  query: SearchQuery,
  start: Position,
  open: (entryRef: EntryRef) => Found | undefined,
): Promise<ResultPage<Found>> {
  const attempt = await createAttempt(db, query, start.attempt)
  if (!attempt) return { found: [], showMore: false }
  const scope = scopeTerms(db, query)
  const queries = attempt.queries.map(ranked => limitQuery(ranked, scope, query.period))
  const { found, next } = await readHits(db, queries, start, open)
  return {
    found,
    showMore: next.queryIndex < queries.length,
    next: `${next.attempt}.${next.queryIndex}.${next.before}`,
    typed: attempt.typed,
    isGuess: start.attempt > 0,
  }
}

/**
 * Runs the queries one after the other until the page is full, and returns its hits with the position after them. Lets
 * other requests go first before each query.
 */
async function readHits<Found>(
  db: Database,
  queries: IndexQuery[],
  start: Position,
  open: (entryRef: EntryRef) => Found | undefined,
): Promise<{ found: Found[]; next: Position }> {
  const found: Found[] = []
  let checkedCount = 0
  let position = start
  while (position.queryIndex < queries.length && checkedCount < maxCheckedHits) {
    await yieldToEventLoop()
    const batchSize = checkedCount ? largeBatchSize : pageSize
    const rows = readBatch(db, queries[position.queryIndex]!, position.before, batchSize)
    for (const { rowID, ...entryRef } of rows) {
      const hit = open(entryRef)
      if (hit) found.push(hit)
      if (found.length === pageSize) return { found, next: { ...position, before: rowID } }
    }
    checkedCount += rows.length
    const hasMoreHits = rows.length === batchSize
    if (hasMoreHits) position = { ...position, before: rows.at(-1)!.rowID }
    else position = startOfQuery(position.attempt, position.queryIndex + 1)
  }
  return { found, next: position }
}

interface Row extends EntryRef {
  rowID: number
}

/** Returns the newest hits of a query with a row ID below `before`. */
const readBatch = (db: Database, { match, minID, maxID }: IndexQuery, before: number, batchSize: number): Row[] =>
  // Cast the numbers, which are bound as floats: these would keep the index from skipping rows.
  db.all<Row>(
    `SELECT searchPlaces.ID AS rowID, kind, entryID AS ID, dayID
     FROM searchWords CROSS JOIN searchPlaces ON searchPlaces.ID = searchWords.rowid
     WHERE searchWords MATCH ?
       AND searchWords.rowid >= CAST(? AS INTEGER) AND searchWords.rowid < CAST(? AS INTEGER)
     ORDER BY searchWords.rowid DESC LIMIT ?`,
    match,
    minID,
    Math.min(before, maxID),
    batchSize,
  )

/** Parses a position that a client got as `next`. */
function parsePosition(text: string): Position {
  const [, attempt, queryIndex, before] = /^([0-2])\.(\d)\.(\d{1,16})$/.exec(text) ?? []
  if (!before) throw new HttpError(400, 'This list has changed. Please reload it.')
  return { attempt: Number(attempt), queryIndex: Number(queryIndex), before: Number(before) }
}

/** A query for the search index. The row IDs of its hits begin with the time of the entry, and are below `maxID`. */
interface IndexQuery {
  match: string
  minID: number
  maxID: number
}

/** Limits a query to the selected hotels, list and period. */
function limitQuery({ match, start = 0, end = latestTime }: RankedQuery, scope: string[], period: Period): IndexQuery {
  // If a period is selected, leave out entries without a time.
  const minTime = period.end === undefined ? 0 : 1
  return {
    match: [`(${match})`, ...scope].join(' AND '),
    minID: firstID(Math.max(start, period.start ?? minTime)),
    maxID: firstID(Math.min(end, period.end ?? latestTime)),
  }
}
