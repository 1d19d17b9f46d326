import { hasValue } from '../../../api/common.ts'
import type { TaskListRequest } from '../../../api/tasks/tasks.ts'
import type { Database } from '../../core/data/database.ts'
import { HttpError } from '../../core/httpError.ts'
import type { TaskList } from '../taskLists.ts'
import { filterEntries, Filters, partsOf, type Part } from './listFilters.ts'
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

const chunkSize = 25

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
  // A link to a single task shows it, whatever the filters are.
  const request: TaskListRequest =
    hasValue(singleItem) && taskID ? { singleItem, taskID, dayID, showDone: 1 } : requested
  const reader = readerIn(db, baseReader, request)
  const order = list.byDeadline ? byDeadline : (orders.get(request.sort ?? '') ?? byPriority)
  const { filters, parts } = conditionsOf(db, list, reader, request)
  const keys = [...order.keys, 'eventID']
  const query: Query = { db, filters, parts, order, keys, limit, after: readCursor(request.first, keys.length + 1) }

  const rows = search(query, sourcesOf(db, order.index, reader, request))
  const shown = rows.slice(0, limit)
  const showMore = rows.length > limit
  // If the user loads more entries than those of the selected period, continue after the end of the period, even if the
  // list ends with tasks that were done long ago.
  const periodEnd = [0, Number(filters.values.end), lowestKey]
  const next = showMore || !list.byDeadline ? shown.at(-1) : periodEnd
  return { eventIDs: shown.map(row => row.at(-1)!), ...(shown.length && { next: JSON.stringify(next) }), showMore }
}

function conditionsOf(db: Database, list: TaskList, { timezone }: Reader, request: TaskListRequest) {
  const filters = new Filters()
  filters.add('list = $list', { list: list.list })
  filterEntries(db, filters, list, request)
  return { filters, parts: partsOf(list, filters, timezone, request) }
}

/** Returns how many matching tasks the user may not read. */
export function countUnreadable(db: Database, list: TaskList, baseReader: Reader, request: TaskListRequest): number {
  const reader = readerIn(db, baseReader, request)
  const { filters, parts } = conditionsOf(db, list, reader, request)
  const counts = [...reader.quorls].flatMap(([quorl, reach]) =>
    parts.map(({ condition }) =>
      db.find<{ count: number }>(
        `SELECT count(*) AS count FROM taskDays
         WHERE quorlID = $quorl AND ${[condition, ...filters.conditions].join(' AND ')} AND NOT ${reachSql(reach)}`,
        { ...filters.values, quorl, reader: reader.userID },
      ),
    ),
  )
  return counts.flat().reduce((sum, { count }) => sum + count, 0)
}

function readCursor(text: string | undefined, length: number): number[] | undefined {
  if (!text) return undefined
  try {
    const values: unknown = JSON.parse(text)
    if (Array.isArray(values) && values.length === length && values.every(Number.isFinite)) return values
  } catch {
    // Invalid JSON is rejected below.
  }
  throw new HttpError(400, 'This list has changed. Please load it again.')
}

interface Query {
  db: Database
  filters: Filters
  parts: Part[]
  order: Order
  /** Columns to sort by; the last one is `eventID`. */
  keys: string[]
  limit: number
  after?: number[]
}

/** Sort keys that are lower and higher than any key in the database. */
const [lowestKey, highestKey] = [-1, Number.MAX_SAFE_INTEGER]

const compare = (row: number[], other: number[]): number => {
  const at = row.findIndex((key, index) => key !== other[index])
  return at < 0 ? 0 : row[at]! - other[at]!
}

/**
 * Returns the first matching rows of all sources, each as the position of its part, its keys and its ID. Each query
 * only reads what is sorted before the last row found so far.
 */
function search(query: Query, sources: Source[]): number[][] {
  const { parts, limit, order } = query
  const sign = order.isDescending ? -1 : 1
  let found: number[][] = []
  for (const source of sources) {
    for (const part of parts) {
      const rows = select(query, source, part, found[limit])
      if (rows.length) found = [...found, ...rows].sort((a, b) => sign * compare(a, b)).slice(0, limit + 1)
    }
  }
  return found
}

/**
 * Returns the rows of one source that belong to one part of the list. The query always contains a lower and an upper
 * limit, so that it can use the index.
 */
function select({ db, filters, order, keys, limit, after }: Query, source: Source, part: Part, last?: number[]) {
  const { isDescending } = order
  const place = Number(part.isLast ?? false)
  if ((after && after[0]! > place) || (last && last[0]! < place)) return []
  /**
   * Returns the sort keys of a row, if it belongs to this part. Rows of other parts are no limit here, since they are
   * sorted before or after this whole part.
   */
  const within = (row?: number[]) => (row?.[0] === place ? row.slice(1) : undefined)
  const fill = (first: number) => keys.map((_, at) => (at ? lowestKey : first))
  const smaller = (a: number[], b: number[]) => (compare(a, b) < 0 ? a : b)
  const larger = (a: number[], b: number[]) => (compare(a, b) < 0 ? b : a)
  const [low, high] = (isDescending ? [last, after] : [after, last]).map(within)
  const from = larger(low ?? fill(lowestKey), fill(part.from ?? lowestKey))
  const to = smaller(high ?? fill(highestKey), fill(part.to ?? highestKey))

  const columns = keys.map(key => `taskDays.${key}`)
  const placeholders = (name: string) => keys.map((_, at) => `$${name}${at}`).join()
  const rows = db.find<Record<string, number>>(
    `SELECT ${columns.map((column, at) => `${column} AS key${at}`).join()} FROM ${source.from}
     WHERE ${[source.condition, part.condition, ...filters.conditions].join(' AND ')}
       AND (${columns.join()}) > (${placeholders('from')}) AND (${columns.join()}) < (${placeholders('to')})
     ORDER BY ${columns.map(column => (isDescending ? `${column} DESC` : column)).join()} LIMIT $limit`,
    {
      ...filters.values,
      ...source.values,
      ...Object.fromEntries(
        keys.flatMap((_, at) => [
          [`from${at}`, from[at]!],
          [`to${at}`, to[at]!],
        ]),
      ),
      limit: limit + 1,
    },
  )
  return rows.map(row => [place, ...keys.map((_, at) => row[`key${at}`]!)])
}
