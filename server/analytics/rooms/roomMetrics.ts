import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import type { Database } from '../../core/data/database.ts'
import type { Metric, MetricSource, DayRange, Sums } from '../metric.ts'
import { columnOfLabel, loadSums } from './loadSums.ts'
import { labelKey, roomMetricTable } from './roomMetricTable.ts'

/** Returns the labels of these hotels by name. Each hotel has its own labels, so metrics can't refer to them by ID. */
const labelsByName = (db: Database, quorlIDs: number[]) =>
  Map.groupBy(
    db.all<{ ID: number; name: string }>(
      `SELECT ID, name FROM workLabels WHERE flavour = 'housekeeping' AND quorlID IN (SELECT value FROM json_each(?))`,
      JSON.stringify(quorlIDs),
    ),
    ({ name }) => name,
  )

const labelMetric: Metric = {
  means: 'Credits that a label added to assigned work',
  tool: 'housekeeping',
  isByUser: true,
}

const hotelsPerBatch = 20

async function loadRoomSums(
  db: Database,
  by: 'quorlID' | 'userID',
  keys: string[],
  quorlIDs: number[],
  span: DayRange,
) {
  const labels = keys.some(key => labelKey.test(key)) ? labelsByName(db, quorlIDs) : undefined
  const metrics = keys.map((key): { key: string; of: string[]; without?: string[] } => {
    const name = labelKey.exec(key)?.[1]
    return name
      ? { key, of: (labels?.get(name) ?? []).map(({ ID }) => columnOfLabel(ID)) }
      : { key, ...roomMetricTable[key]! }
  })
  const columns = new Set(metrics.flatMap(({ of, without = [] }) => [...of, ...without]))
  const sumsByID: Sums = new Map()
  for await (const batch of inBatches(quorlIDs, hotelsPerBatch)) {
    for (const [ID, sums] of await loadSums(db, by, columns, batch, span)) {
      const total = (names: string[]) => names.reduce((sum, name) => sum + (sums[name] ?? 0), 0)
      const availableMetrics = metrics.filter(({ of }) => of.some(name => sums[name] !== undefined))
      const values = availableMetrics.map(({ key, of, without = [] }) => [
        key,
        // Credits have fractions, which cause rounding errors.
        Math.round((total(of) - total(without)) * 1000) / 1000,
      ])
      sumsByID.set(ID, Object.fromEntries(values))
    }
  }
  return sumsByID
}

/** Metrics of cleaning, inspections and rooms. */
export const roomMetrics: MetricSource = {
  metricOf: key =>
    labelKey.test(key) ? labelMetric : Object.hasOwn(roomMetricTable, key) ? roomMetricTable[key] : undefined,
  sumByQuorl: (db, keys, quorlIDs, span) => loadRoomSums(db, 'quorlID', keys, quorlIDs, span),
  sumByUser: (db, keys, quorlID, span) => loadRoomSums(db, 'userID', keys, [quorlID], span),
}
