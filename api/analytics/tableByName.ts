import { columnsOf, type ColumnSettings } from './tableColumns.ts'
import type { StatTableName } from './columns.ts'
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
  const { area, areaCompare } = settings
  const clusterSizes = [area, areaCompare].flatMap(one => (one ? [[one.name, one.quorlIDs.length]] : []))
  // Some columns only apply to hotels: hide them if they are empty.
  const shownColumns = byPerson ? columns.map(column => ({ ...column, hideIfNoData: true })) : columns
  return calculateTable(
    shownColumns,
    byPerson ? withMissingPeople(now, before) : now,
    byPerson && before ? withMissingPeople(before, now) : before,
    kindOfRows(table, settings, byPerson) === 'area' ? Object.fromEntries(clusterSizes) : {},
  )
}

export const metricKeysOf = (table: StatTableName, settings: ColumnSettings) => [
  ...new Set(columnsOf(table, settings).flatMap(({ keys }) => keys)),
]
