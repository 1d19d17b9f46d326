import type { StatColumn } from './columns.ts'
import { calculate, type Scope } from './formulas.ts'
import type { MetricValues } from './statistics.ts'

export interface Cell {
  /** Missing if it can't be calculated. */
  value?: number
  /** Value in the comparison period. */
  before?: number
  /** The total behind a daily average, if the column shows both. */
  total?: number
}

export interface MetricRow {
  /** ID of the hotel or user, or name of the cluster. */
  key: string
  cells: Cell[]
}

export interface MetricTable {
  columns: StatColumn[]
  rows: MetricRow[]
  total: MetricRow
  isCompared: boolean
}

/** Metrics of a date range. */
export interface RangeMetrics {
  days: number
  metrics: Record<string, MetricValues>
  /** Totals, if they aren't the sum of all rows. */
  all?: MetricValues
}

/**
 * Returns the values of a column, or undefined if one is missing. The number 0 means that nothing was measured, while
 * the text "0" is a value.
 */
function valuesOf({ keys }: StatColumn, metrics: MetricValues): number[] | undefined {
  const values = keys.map(key => metrics[key] || undefined)
  return values.includes(undefined) ? undefined : values.map(Number)
}

/** The metrics of a row in one period, and over how many days and hotels they are summed. */
interface RowMetrics {
  scope: Scope
  metrics: MetricValues
}

/** Calculates a cell. `previous` are the metrics of the comparison period. */
function cellOf(column: StatColumn, current: RowMetrics, previous?: RowMetrics): Cell {
  const values = valuesOf(column, current.metrics)
  const previousValues = previous && column.isComparable ? valuesOf(column, previous.metrics) : undefined
  if (column.isComparable === 'combined') {
    return { value: values && previousValues && calculate(column, values, current.scope, previousValues) }
  }
  const cell: Cell = {
    value: values && calculate(column, values, current.scope),
    before: previousValues && calculate(column, previousValues, previous!.scope),
  }
  if (column.formula === 'compareAvgTotal') cell.total = values?.[0]
  return cell
}

/** Adds up the metrics of all rows. */
function sumUp(rows: MetricValues[]): MetricValues {
  const sums: Record<string, number> = {}
  for (const metrics of rows) {
    for (const [key, value] of Object.entries(metrics)) {
      if (value) sums[key] = (sums[key] ?? 0) + Number(value)
    }
  }
  return Object.fromEntries(Object.entries(sums).map(([key, value]) => [key, String(value)]))
}

/**
 * Calculates the rows and totals of a table, with the values of the comparison period. Totals are calculated from the
 * summed metrics: hotels differ in size, so an average of their averages would be wrong. Rows that the comparison
 * period lacks are left out.
 */
export function calculateTable(
  allColumns: StatColumn[],
  now: RangeMetrics,
  before?: RangeMetrics,
  /** Number of hotels in each row that sums up several, by key of the row. */
  quorlCounts: Record<string, number> = {},
): MetricTable {
  const keys = Object.keys(now.metrics).filter(key => !before || before.metrics[key])
  const hasData = ({ keys: [metric = ''] }: StatColumn) => keys.some(key => now.metrics[key]![metric])
  const columns = allColumns.filter(column => {
    if (column.isComparable === 'combined' && !before) return false
    return !column.hideIfNoData || hasData(column)
  })

  const quorlCountOf = (key: string) => quorlCounts[key] ?? 1
  const totalQuorlCount = keys.reduce((count, key) => count + quorlCountOf(key), 0)
  const metricsOf = ({ days, metrics }: RangeMetrics, key: string): RowMetrics => ({
    scope: { days, quorls: quorlCountOf(key) },
    metrics: metrics[key]!,
  })
  const totalOf = ({ days, metrics, all }: RangeMetrics): RowMetrics => ({
    scope: { days, quorls: totalQuorlCount },
    metrics: all ?? sumUp(keys.map(key => metrics[key]!)),
  })
  const buildRow = (key: string, current: RowMetrics, previous?: RowMetrics): MetricRow => ({
    key,
    cells: columns.map(column => cellOf(column, current, previous)),
  })
  return {
    columns,
    rows: keys.map(key => buildRow(key, metricsOf(now, key), before && metricsOf(before, key))),
    total: buildRow('', totalOf(now), before && totalOf(before)),
    isCompared: Boolean(before) && columns.some(column => column.isComparable === 'separate'),
  }
}

/** Returns the trend, or undefined for a change of up to 10%. */
export function trendOf({ value, before }: Cell): 'up' | 'down' | undefined {
  if (value === undefined || before === undefined) return undefined
  if (Math.abs(value - before) <= Math.abs(before) / 10) return undefined
  return value > before ? 'up' : 'down'
}
