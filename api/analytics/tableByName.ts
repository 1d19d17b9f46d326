import { columnsOf, type ColumnSettings } from './tableColumns.ts'
import type { StatColumn, StatTableName } from './columns.ts'
import { calculateTable, type MetricTable, type RangeMetrics } from './calculateTable.ts'
import type { MetricValues } from './statistics.ts'
import { kindOfRows, type TableSettings } from './tableSettings.ts'

/** The metrics of the selected period, and of the one with which it is compared. */
export interface MetricTableData extends Pick<ColumnSettings, 'labels'> {
  now: RangeMetrics
  before?: RangeMetrics
}

const zerosFor = (metrics: MetricValues): MetricValues =>
  Object.fromEntries(Object.keys(metrics).map(key => [key, '0']))

/** Adds the users who only have data in the other period, with 0 for all their metrics. */
const withMissingPeople = (span: RangeMetrics, other?: RangeMetrics): RangeMetrics => ({
  ...span,
  metrics: {
    ...Object.fromEntries(Object.entries(other?.metrics ?? {}).map(([ID, metrics]) => [ID, zerosFor(metrics)])),
    ...span.metrics,
  },
})

/** Calculates a table, both for the screen and for exports. */
export function tableByName(
  table: StatTableName,
  settings: TableSettings,
  { now, before, labels }: MetricTableData,
  byPerson?: boolean,
): MetricTable {
  const columns = columnsOf(table, { ...settings, labels })
  if (byPerson) return tableOfPeople(columns, now, before)
  if (kindOfRows(table, settings) !== 'area') return calculateTable(columns, now, before)

  // Each row sums up the hotels of a cluster, so averages per hotel need their number.
  const clusters = [settings.area!, settings.areaCompare!]
  const hotelCounts = Object.fromEntries(clusters.map(({ name, quorlIDs }) => [name, quorlIDs.length]))
  return calculateTable(columns, now, before, hotelCounts)
}

/** Calculates a table with one row for each user. */
function tableOfPeople(columns: StatColumn[], now: RangeMetrics, before?: RangeMetrics): MetricTable {
  // Some columns only apply to hotels: hide them if they are empty.
  const hideableColumns = columns.map(column => ({ ...column, hideIfNoData: true }))
  const metricsNow = withMissingPeople(now, before)
  const metricsBefore = before && withMissingPeople(before, now)
  return calculateTable(hideableColumns, metricsNow, metricsBefore)
}

export const metricKeysOf = (table: StatTableName, settings: ColumnSettings) => [
  ...new Set(columnsOf(table, settings).flatMap(({ keys }) => keys)),
]
