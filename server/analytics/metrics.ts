import type { MetricValues } from '../../api/analytics/statistics.ts'
import type { Database } from '../core/data/database.ts'
import { HttpError } from '../core/httpError.ts'
import type { Metric, MetricSource, DayRange, Sums } from './metric.ts'
import { entryMetrics } from './entries/entryMetrics.ts'
import { roomMetrics } from './rooms/roomMetrics.ts'

const sources: MetricSource[] = [roomMetrics, entryMetrics]

function requireSource(db: Database, key: string): { source: MetricSource; metric: Metric } {
  for (const source of sources) {
    const metric = source.metricOf(key, db)
    if (metric) return { source, metric }
  }
  throw new HttpError(400, 'This no longer exists.')
}

export const requireMetric = (db: Database, key: string): Metric => requireSource(db, key).metric

/** Loads metrics from their sources, and combines them by the ID of the hotel or user. */
async function collectSums(
  db: Database,
  keys: string[],
  load: (source: MetricSource, keys: string[]) => Sums | Promise<Sums>,
): Promise<Sums> {
  const allSums: Sums = new Map()
  for (const [source, sourceKeys] of Map.groupBy(keys, key => requireSource(db, key).source)) {
    for (const [ID, sums] of await load(source, sourceKeys)) allSums.set(ID, { ...allSums.get(ID), ...sums })
  }
  return allSums
}

/** Returns the metrics of each hotel for these days. Hotels without data are missing. */
export const metricsByQuorl = (db: Database, keys: string[], quorlIDs: number[], span: DayRange): Promise<Sums> =>
  collectSums(db, keys, (source, sourceKeys) => source.sumByQuorl(db, sourceKeys, quorlIDs, span))

/** Returns the metrics of each user of a hotel, as far as they are available by user. */
export function metricsByUser(db: Database, keys: string[], quorlID: number, span: DayRange): Promise<Sums> {
  const availableKeys = keys.filter(key => requireMetric(db, key).isByUser)
  return collectSums(db, availableKeys, (source, sourceKeys) => source.sumByUser(db, sourceKeys, quorlID, span))
}

/** Adds up the metrics of all hotels or users. */
export function addUp(sums: Sums): Record<string, number> {
  const total: Record<string, number> = {}
  for (const metrics of sums.values()) {
    for (const [key, value] of Object.entries(metrics)) total[key] = (total[key] ?? 0) + value
  }
  return total
}

/** Returns the names of users or hotels by ID. Check first that the requesting user may see their metrics. */
export function namesByID(db: Database, who: 'users' | 'quorls', IDs: (number | string)[]): Record<string, string> {
  const rows = db.all<{ ID: number; name: string }>(
    `SELECT ID, name FROM ${who} WHERE ID IN (SELECT value FROM json_each(?))`,
    JSON.stringify(IDs.map(Number)),
  )
  return Object.fromEntries(rows.map(({ ID, name }) => [ID, name]))
}

/** Converts the numbers to texts, as responses contain them. */
export const toTexts = (metrics: Record<string, number>): MetricValues =>
  Object.fromEntries(Object.entries(metrics).map(([key, value]) => [key, String(value)]))

/** Converts the metrics of each hotel or user to texts. */
export const toTextsByID = (sums: Sums): Record<string, MetricValues> =>
  Object.fromEntries([...sums].map(([ID, metrics]) => [ID, toTexts(metrics)]))
