import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import type { Database } from '../../core/data/database.ts'
import type { Metric, MetricSource, DayRange, Sums } from '../metric.ts'
import { createdSql, queryEntries, resolutionSecondsSql, doneSql } from './queryEntries.ts'
import { familyOf } from './families.ts'

const meanings = {
  created: 'Entries created on a day',
  done: 'Entries done on a day',
  resolutionTime: 'Resolution time of entries done on a day, in seconds',
}
type Counted = keyof typeof meanings

/** Parses a key such as "REPAIR_done_total" into the type of entries and what is counted. */
function parseKey(key: string): { type: string; what: Counted } | undefined {
  const match = /^(.+)_(created|done|resolutionTime)_total$/.exec(key)
  return match ? { type: match[1]!, what: match[2] as Counted } : undefined
}

/** SQL for the user who did an entry: the last one who marked it as done, or for whom somebody else did so. */
const doneBySql = `(SELECT coalesce(userID, createrID) FROM taskHistory
  WHERE taskHistory.eventID = entry.eventID AND action = 'do' ORDER BY ID DESC LIMIT 1)`

type Row = Partial<Record<Counted, number>> & { ID: number | null }

/** Queries that count entries by the hotel, or by the user who created or did them. */
interface Queries {
  /** Returns the column "created". */
  createdSql: string
  /** Returns the columns "done" and "resolutionTime". */
  doneSql: string
}

const queriesBy = (creatorSql: string, doerSql: string): Queries => ({
  createdSql: `SELECT ${creatorSql} AS ID, count(*) AS created FROM ${createdSql} AS entry GROUP BY 1`,
  doneSql: `SELECT ${doerSql} AS ID, count(*) AS done, sum(${resolutionSecondsSql}) AS resolutionTime
    FROM ${doneSql} AS entry GROUP BY 1`,
})
const queriesByQuorl = queriesBy('quorlID', 'quorlID')
const queriesByUser = queriesBy('createrID', doneBySql)

const hotelsPerBatch = 20

/** Returns the metrics by the ID of the hotel or user. */
async function sumUp(
  db: Database,
  keys: string[],
  quorlIDs: number[],
  span: DayRange,
  queries: Queries,
): Promise<Sums> {
  const sums: Sums = new Map()
  for (const [type, typeKeys] of Map.groupBy(keys, key => parseKey(key)!.type)) {
    const lists = [familyOf(db, type)!.list.list]
    /** The requested metrics by what they count. */
    const keyOf = new Map(typeKeys.map(key => [parseKey(key)!.what, key]))
    const neededQueries = new Set(
      [...keyOf.keys()].map(what => (what === 'created' ? queries.createdSql : queries.doneSql)),
    )
    for (const query of neededQueries) {
      for await (const batch of inBatches(quorlIDs, hotelsPerBatch)) {
        const rows = queryEntries<Row>(db, { quorlIDs: batch, lists, span }, query)
        addMetrics(sums, rows, keyOf)
      }
    }
  }
  return sums
}

/** Adds the requested metrics in these rows to those of the same hotel or user. */
function addMetrics(sums: Sums, rows: Row[], keyOf: Map<Counted, string>) {
  for (const { ID, ...counts } of rows) {
    if (ID === null) continue
    const metrics = sums.get(ID) ?? {}
    for (const [what, key] of keyOf) {
      if (counts[what] !== undefined) metrics[key] = counts[what]
    }
    sums.set(ID, metrics)
  }
}

/** Sets the metrics of hotels or users without entries to 0, except for resolution times, which stay undefined. */
function withZeros(sums: Sums, keys: string[], IDs: Iterable<number>): Sums {
  const counts = keys.filter(key => parseKey(key)!.what !== 'resolutionTime')
  const zeros = Object.fromEntries(counts.map(key => [key, 0]))
  return new Map([...IDs].map(ID => [ID, { ...zeros, ...sums.get(ID) }]))
}

/** Metrics of tasks, repairs, guest requests and the entries of custom tools. */
export const entryMetrics: MetricSource = {
  metricOf(key, db): Metric | undefined {
    const parsedKey = parseKey(key)
    const family = parsedKey && familyOf(db, parsedKey.type)
    if (!family) return undefined
    return { means: meanings[parsedKey.what], tool: family.tool, isByUser: true }
  },
  async sumByQuorl(db, keys, quorlIDs, span) {
    const sums = await sumUp(db, keys, quorlIDs, span, queriesByQuorl)
    return withZeros(sums, keys, quorlIDs)
  },
  async sumByUser(db, keys, quorlID, span) {
    const sums = await sumUp(db, keys, [quorlID], span, queriesByUser)
    return withZeros(sums, keys, sums.keys())
  },
}
