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

/** Calculates a cell. `before` are the metrics of the comparison period. */
function cellOf(
  column: StatColumn,
  scope: Scope,
  now: MetricValues,
  before?: { scope: Scope; metrics: MetricValues },
): Cell {
  const values = valuesOf(column, now)
  const previousValues = before && column.isComparable ? valuesOf(column, before.metrics) : undefined
  if (column.isComparable === 'combined') {
    return { value: values && previousValues && calculate(column, values, scope, previousValues) }
  }
  const cell: Cell = {
    value: values && calculate(column, values, scope),
    before: previousValues && calculate(column, previousValues, before!.scope),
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

  function buildRow(key: string, quorls: number, metrics: MetricValues, previousMetrics?: MetricValues): MetricRow {
    const scope = { days: now.days, quorls }
    const previous = before && previousMetrics && { scope: { days: before.days, quorls }, metrics: previousMetrics }
    return { key, cells: columns.map(column => cellOf(column, scope, metrics, previous)) }
  }
  const quorlCount = (key: string) => quorlCounts[key] ?? 1
  const totalQuorlCount = keys.reduce((count, key) => count + quorlCount(key), 0)
  const totalOf = ({ all, metrics }: RangeMetrics) => all ?? sumUp(keys.map(key => metrics[key]!))
  return {
    columns,
    rows: keys.map(key => buildRow(key, quorlCount(key), now.metrics[key]!, before?.metrics[key])),
    total: buildRow('', totalQuorlCount, totalOf(now), before && totalOf(before)),
    isCompared: Boolean(before) && columns.some(column => column.isComparable === 'separate'),
  }
}

/** Returns the trend, or undefined for a change of up to 10%. */
export function trendOf({ value, before }: Cell): 'up' | 'down' | undefined {
  if (value === undefined || before === undefined) return undefined
  if (Math.abs(value - before) <= Math.abs(before) / 10) return undefined
  return value > before ? 'up' : 'down'
}
