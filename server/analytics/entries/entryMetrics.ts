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
  const [, type, what] = /^(.+)_(created|done|resolutionTime)_total$/.exec(key) ?? []
  return type ? { type, what: what as Counted } : undefined
}

/** SQL for the user who did an entry: the last one who marked it as done, or for whom somebody else did so. */
const doneBySql = `(SELECT coalesce(userID, createrID) FROM taskHistory
  WHERE taskHistory.eventID = entry.eventID AND action = 'do' ORDER BY ID DESC LIMIT 1)`

type Row = Partial<Record<Counted, number>> & { ID: number | null }

const queries = (createrID: string, doerID: string) => ({
  created: `SELECT ${createrID} AS ID, count(*) AS created FROM ${createdSql} AS entry GROUP BY 1`,
  done: `SELECT ${doerID} AS ID, count(*) AS done, sum(${resolutionSecondsSql}) AS resolutionTime
    FROM ${doneSql} AS entry GROUP BY 1`,
})
const byQuorl = queries('quorlID', 'quorlID')
const byPerson = queries('createrID', doneBySql)

const hotelsPerBatch = 20

async function sumUp(db: Database, keys: string[], quorlIDs: number[], span: DayRange, select: typeof byQuorl) {
  const sums: Sums = new Map()
  for (const [type, typeKeys] of Map.groupBy(keys, key => parseKey(key)!.type)) {
    const lists = [familyOf(db, type)!.list.list]
    const wanted = new Map(typeKeys.map(key => [parseKey(key)!.what, key]))
    const rows: Row[] = []
    for (const query of new Set([...wanted.keys()].map(what => select[what === 'created' ? 'created' : 'done']))) {
      for await (const batch of inBatches(quorlIDs, hotelsPerBatch)) {
        rows.push(...queryEntries<Row>(db, { quorlIDs: batch, lists, span }, query))
      }
    }
    for (const { ID, ...counts } of rows) {
      if (ID === null) continue
      const metrics = sums.get(ID) ?? {}
      for (const [what, key] of wanted) if (counts[what] !== undefined) metrics[key] = counts[what]
      sums.set(ID, metrics)
    }
  }
  return sums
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
    const { type, what } = parseKey(key) ?? {}
    const family = type && familyOf(db, type)
    return family && what ? { means: meanings[what], tool: family.tool, isByUser: true } : undefined
  },
  sumByQuorl: async (db, keys, quorlIDs, span) =>
    withZeros(await sumUp(db, keys, quorlIDs, span, byQuorl), keys, quorlIDs),
  async sumByUser(db, keys, quorlID, span) {
    const sums = await sumUp(db, keys, [quorlID], span, byPerson)
    return withZeros(sums, keys, sums.keys())
  },
}
