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

async function collectSums(
  db: Database,
  keys: string[],
  ask: (source: MetricSource, keys: string[]) => Sums | Promise<Sums>,
) {
  const all: Sums = new Map()
  for (const [source, own] of Map.groupBy(keys, key => requireSource(db, key).source)) {
    for (const [ID, sums] of await ask(source, own)) all.set(ID, { ...all.get(ID), ...sums })
  }
  return all
}

/** Returns the metrics of each hotel for these days. Hotels without data are missing. */
export const metricsByQuorl = (db: Database, keys: string[], quorlIDs: number[], span: DayRange): Promise<Sums> =>
  collectSums(db, keys, (source, own) => source.sumByQuorl(db, own, quorlIDs, span))

/** Returns the metrics of each user of a hotel, as far as they are available by user. */
export const metricsByUser = (db: Database, keys: string[], quorlID: number, span: DayRange): Promise<Sums> =>
  collectSums(
    db,
    keys.filter(key => requireMetric(db, key).isByUser),
    (source, own) => source.sumByUser(db, own, quorlID, span),
  )

export function addUp(sums: Sums): Record<string, number> {
  const all: Record<string, number> = {}
  for (const metrics of sums.values()) {
    for (const [key, value] of Object.entries(metrics)) all[key] = (all[key] ?? 0) + value
  }
  return all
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
