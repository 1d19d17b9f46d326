import { hasValue } from '../../../api/common.ts'
import type { TaskListRequest } from '../../../api/tasks/tasks.ts'
import type { Database } from '../../core/data/database.ts'
import { HttpError } from '../../core/httpError.ts'
import type { TaskList } from '../taskLists.ts'
import { filterByType, filterEntries, Filters, partsOf, type Part } from './listFilters.ts'
import { readerIn, sourcesOf, reachSql, type Reader, type Source } from './listSources.ts'

interface Order {
  /** Columns to sort by. In the index, they come after `quorlID`, `list` and `isDone`. */
  keys: string[]
  index: string
  isDescending?: true
}

const byDeadline: Order = { keys: ['deadline'], index: 'daysByDeadline' }
const byPriority: Order = { keys: ['rank', 'createTime'], index: 'daysByRank' }
const orders = new Map<string, Order>(
  Object.entries({
    deadline: byDeadline,
    priority: byPriority,
    createTime: { keys: ['createTime'], index: 'daysByCreation' },
    createTimeDesc: { keys: ['createTime'], index: 'daysByCreation', isDescending: true },
    location: { keys: ['place', 'createTime'], index: 'daysByLocation' },
    newestState: { keys: ['stateTime'], index: 'daysByState', isDescending: true },
  }),
)

export const chunkSize = 25

export interface Chunk {
  eventIDs: number[]
  next?: string
  showMore: boolean
}

/** Returns the next chunk of the matching tasks. */
export function findTasks(
  db: Database,
  list: TaskList,
  baseReader: Reader,
  requested: TaskListRequest,
  limit = chunkSize,
): Chunk {
  const { singleItem, taskID, dayID } = requested
  const isSingleTask = hasValue(singleItem) && taskID
  // A link to a single task shows it, whatever the filters are.
  const request: TaskListRequest = isSingleTask ? { singleItem, taskID, dayID, showDone: 1 } : requested
  const reader = readerIn(db, baseReader, request)
  const order = list.byDeadline ? byDeadline : (orders.get(request.sort ?? '') ?? byPriority)
  const { filters, parts } = conditionsOf(db, list, reader, request)
  const keys = [...order.keys, 'eventID']
  const query: Query = { db, filters, parts, order, keys, limit, after: readCursor(request.first, keys.length + 1) }

  const found = search(query, sourcesOf(db, order.index, reader, request))
  const chunk = found.slice(0, limit)
  const eventIDs = chunk.map(position => position.at(-1)!)
  const showMore = found.length > limit
  if (!chunk.length) return { eventIDs, showMore }

  // If the user loads more entries than those of the selected period, continue after the end of the period, even if the
  // list ends with tasks that were done long ago.
  const periodEnd = [0, Number(filters.values.end), lowestKey]
  const next = showMore || !list.byDeadline ? chunk.at(-1) : periodEnd
  return { eventIDs, next: JSON.stringify(next), showMore }
}

/** Returns the filters of a list, and the parts in which it is sorted. */
function conditionsOf(db: Database, list: TaskList, { timezone }: Reader, request: TaskListRequest) {
  const filters = new Filters()
  filters.add('list = $list', { list: list.list })
  filterEntries(db, filters, list, request)
  if (list.byDeadline) filterByType(filters, request)
  return { filters, parts: partsOf(list, filters, timezone, request) }
}

/** Returns how many matching tasks the user may not read. */
export function countUnreadable(db: Database, list: TaskList, baseReader: Reader, request: TaskListRequest): number {
  const reader = readerIn(db, baseReader, request)
  const { filters, parts } = conditionsOf(db, list, reader, request)
  let total = 0
  for (const [quorl, reach] of reader.quorls) {
    for (const part of parts) {
      const conditions = [part.condition, ...filters.conditions].join(' AND ')
      const [row] = db.find<{ count: number }>(
        `SELECT count(*) AS count FROM taskDays
         WHERE quorlID = $quorl AND ${conditions} AND NOT ${reachSql(reach)}`,
        { ...filters.values, quorl, reader: reader.userID },
      )
      total += row!.count
    }
  }
  return total
}

/** Parses `Chunk.next`, which the app sends back to load more. */
function readCursor(text: string | undefined, length: number): Position | undefined {
  if (!text) return undefined
  try {
    const values: unknown = JSON.parse(text)
    if (Array.isArray(values) && values.length === length && values.every(Number.isFinite)) return values
  } catch {
    // Invalid JSON is rejected below.
  }
  throw new HttpError(400, 'This list has changed. Please reload it.')
}

/** The position of a row in the list: whether it belongs to a part that comes last (0 or 1), its keys and its ID. */
type Position = number[]

interface Query {
  db: Database
  filters: Filters
  parts: Part[]
  order: Order
  /** Columns to sort by; the last one is `eventID`. */
  keys: string[]
  limit: number
  /** Where the previous chunk ended: see `Chunk.next`. */
  after?: Position
}

/** Sort keys that are lower and higher than any key in the database. */
const [lowestKey, highestKey] = [-1, Number.MAX_SAFE_INTEGER]

/** Compares two positions, or two lists of keys. */
function compare(row: number[], other: number[]): number {
  const firstDifference = row.findIndex((key, index) => key !== other[index])
  return firstDifference < 0 ? 0 : row[firstDifference]! - other[firstDifference]!
}

/**
 * Returns the first matching rows of all sources: one more than the limit, if there are more. Each query only reads what
 * is sorted before the last row found so far.
 */
function search(query: Query, sources: Source[]): Position[] {
  const { parts, limit, order } = query
  const sign = order.isDescending ? -1 : 1
  let found: Position[] = []
  for (const source of sources) {
    for (const part of parts) {
      const rows = select(query, source, part, found[limit])
      if (rows.length) found = [...found, ...rows].sort((a, b) => sign * compare(a, b)).slice(0, limit + 1)
    }
  }
  return found
}

/** Returns the rows of one source that belong to one part of the list, and are sorted before `last`. */
function select(query: Query, source: Source, part: Part, last?: Position): Position[] {
  const { db, filters, order, keys, limit, after } = query
  const partIndex = part.isLast ? 1 : 0
  const wasInPreviousChunk = after && after[0]! > partIndex
  const comesAfterLast = last && last[0]! < partIndex
  if (wasInPreviousChunk || comesAfterLast) return []

  const range = keyRange(query, part, partIndex, last)
  const values: Filters['values'] = { ...filters.values, ...source.values, limit: limit + 1 }
  for (const index of keys.keys()) {
    values[`from${index}`] = range.from[index]!
    values[`to${index}`] = range.to[index]!
  }
  const columns = keys.map(key => `taskDays.${key}`)
  const numberedColumns = columns.map((column, index) => `${column} AS key${index}`)
  const sortedColumns = order.isDescending ? columns.map(column => `${column} DESC`) : columns
  const fromPlaceholders = keys.map((_, index) => `$from${index}`)
  const toPlaceholders = keys.map((_, index) => `$to${index}`)
  const rows = db.find<Record<string, number>>(
    `SELECT ${numberedColumns.join()} FROM ${source.from}
     WHERE ${[source.condition, part.condition, ...filters.conditions].join(' AND ')}
       AND (${columns.join()}) > (${fromPlaceholders.join()}) AND (${columns.join()}) < (${toPlaceholders.join()})
     ORDER BY ${sortedColumns.join()} LIMIT $limit`,
    values,
  )
  return rows.map(row => [partIndex, ...keys.map((_, index) => row[`key${index}`]!)])
}

/**
 * Returns the keys between which the rows of a part have to be. There is always a lower and an upper limit, so that the
 * query can use the index.
 */
function keyRange({ order, keys, after }: Query, part: Part, partIndex: number, last?: Position) {
  // A part only limits the first key, such as the deadline.
  const startingWith = (firstKey: number) => [firstKey, ...keys.slice(1).map(() => lowestKey)]
  let from = startingWith(part.from ?? lowestKey)
  let to = startingWith(part.to ?? highestKey)

  const [lowerRow, upperRow] = order.isDescending ? [last, after] : [after, last]
  // Rows of other parts are no limit here, since they are sorted before or after this whole part.
  if (lowerRow?.[0] === partIndex) {
    const lowerKeys = lowerRow.slice(1)
    if (compare(lowerKeys, from) > 0) from = lowerKeys
  }
  if (upperRow?.[0] === partIndex) {
    const upperKeys = upperRow.slice(1)
    if (compare(upperKeys, to) < 0) to = upperKeys
  }
  return { from, to }
}
