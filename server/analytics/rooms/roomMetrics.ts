import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import type { Database } from '../../core/data/database.ts'
import type { Metric, MetricSource, DayRange, Sums } from '../metric.ts'
import { columnOfLabel, loadSums } from './loadSums.ts'
import { labelKey, roomMetricTable } from './roomMetricTable.ts'

/** Returns the labels of these hotels by name. Each hotel has its own labels, so metrics can't refer to them by ID. */
function labelsByName(db: Database, quorlIDs: number[]) {
  const labels = db.all<{ ID: number; name: string }>(
    `SELECT ID, name FROM workLabels WHERE flavour = 'housekeeping' AND quorlID IN (SELECT value FROM json_each(?))`,
    JSON.stringify(quorlIDs),
  )
  return Map.groupBy(labels, ({ name }) => name)
}

const labelMetric: Metric = {
  means: 'Credits that a label added to assigned work',
  tool: 'housekeeping',
  isByUser: true,
}

const hotelsPerBatch = 20

/** The columns to add up and to subtract for a metric. */
interface Formula {
  key: string
  added: string[]
  subtracted: string[]
}

function formulasOf(db: Database, keys: string[], quorlIDs: number[]): Formula[] {
  const labels = keys.some(key => labelKey.test(key)) ? labelsByName(db, quorlIDs) : undefined
  return keys.map(key => {
    const labelName = labelKey.exec(key)?.[1]
    if (labelName) {
      const columns = (labels?.get(labelName) ?? []).map(({ ID }) => columnOfLabel(ID))
      return { key, added: columns, subtracted: [] }
    }
    const { of, without = [] } = roomMetricTable[key]!
    return { key, added: of, subtracted: without }
  })
}

/** Returns the metrics of hotels, or of the users of a single hotel. */
async function loadRoomSums(
  db: Database,
  by: 'quorlID' | 'userID',
  keys: string[],
  quorlIDs: number[],
  span: DayRange,
): Promise<Sums> {
  const formulas = formulasOf(db, keys, quorlIDs)
  const columns = new Set(formulas.flatMap(({ added, subtracted }) => [...added, ...subtracted]))
  const metricsByID: Sums = new Map()
  for await (const batch of inBatches(quorlIDs, hotelsPerBatch)) {
    for (const [ID, columnSums] of await loadSums(db, by, columns, batch, span)) {
      const sumUp = (names: string[]) => names.reduce((sum, name) => sum + (columnSums[name] ?? 0), 0)
      const metrics: Record<string, number> = {}
      for (const { key, added, subtracted } of formulas) {
        const hasData = added.some(name => columnSums[name] !== undefined)
        // Credits have fractions, which cause rounding errors.
        if (hasData) metrics[key] = Math.round((sumUp(added) - sumUp(subtracted)) * 1000) / 1000
      }
      metricsByID.set(ID, metrics)
    }
  }
  return metricsByID
}

/** Metrics of cleaning, inspections and rooms. */
export const roomMetrics: MetricSource = {
  metricOf(key) {
    if (labelKey.test(key)) return labelMetric
    return Object.hasOwn(roomMetricTable, key) ? roomMetricTable[key] : undefined
  },
  sumByQuorl: (db, keys, quorlIDs, span) => loadRoomSums(db, 'quorlID', keys, quorlIDs, span),
  sumByUser: (db, keys, quorlID, span) => loadRoomSums(db, 'userID', keys, [quorlID], span),
}
