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
  figures: Record<string, MetricValues>
  /** Totals, if they aren't the sum of all rows. */
  all?: MetricValues
}

/**
 * Returns the values of a column, or undefined if one is missing. The number 0 means that nothing was measured, while
 * the text "0" is a value.
 */
function valuesOf({ keys }: StatColumn, figures: MetricValues): number[] | undefined {
  const values = keys.map(key => figures[key] || undefined)
  return values.includes(undefined) ? undefined : values.map(Number)
}

function cellOf(
  column: StatColumn,
  scope: Scope,
  now: MetricValues,
  before?: { scope: Scope; figures: MetricValues },
): Cell {
  const values = valuesOf(column, now)
  const previousValues = before && column.isComparable ? valuesOf(column, before.figures) : undefined
  if (column.isComparable === 'combined') {
    return { value: values && previousValues && calculate(column, values, scope, previousValues) }
  }
  return {
    value: values && calculate(column, values, scope),
    before: previousValues && calculate(column, previousValues, before!.scope),
    ...(column.formula === 'compareAvgTotal' && { total: values?.[0] }),
  }
}

function sumUp(all: MetricValues[]): MetricValues {
  const sums: Record<string, number> = {}
  for (const figures of all) {
    for (const [key, value] of Object.entries(figures)) if (value) sums[key] = (sums[key] ?? 0) + Number(value)
  }
  return Object.fromEntries(Object.entries(sums).map(([key, value]) => [key, String(value)]))
}

/**
 * Calculates the rows and totals of a table, with the values of the comparison period. Totals are calculated from the
 * summed metrics: hotels differ in size, so an average of their averages would be wrong. Rows that the comparison
 * period lacks are left out.
 */
export function calculateTable(
  all: StatColumn[],
  now: RangeMetrics,
  before?: RangeMetrics,
  /** Number of hotels in each row that sums up several, by key of the row. */
  quorlCounts: Record<string, number> = {},
): MetricTable {
  const keys = Object.keys(now.figures).filter(key => !before || before.figures[key])
  const hasData = ({ keys: [key = ''] }: StatColumn) => keys.some(row => now.figures[row]![key])
  const columns = all.filter(
    column => (column.isComparable !== 'combined' || before) && (!column.hideIfNoData || hasData(column)),
  )
  const buildRow = (key: string, quorls: number, figuresIn: (span: RangeMetrics) => MetricValues): MetricRow => {
    const previous = before && { scope: { days: before.days, quorls }, figures: figuresIn(before) }
    const figures = figuresIn(now)
    return { key, cells: columns.map(column => cellOf(column, { days: now.days, quorls }, figures, previous)) }
  }
  const quorlCount = (key: string) => quorlCounts[key] ?? 1
  return {
    columns,
    rows: keys.map(key => buildRow(key, quorlCount(key), span => span.figures[key]!)),
    total: buildRow(
      '',
      keys.reduce((count, key) => count + quorlCount(key), 0),
      span => span.all ?? sumUp(keys.map(key => span.figures[key]!)),
    ),
    isCompared: Boolean(before) && columns.some(column => column.isComparable === 'separate'),
  }
}

/** Returns the trend, or undefined for a change of up to 10%. */
export function trendOf({ value, before }: Cell): 'up' | 'down' | undefined {
  if (value === undefined || before === undefined) return undefined
  if (Math.abs(value - before) <= Math.abs(before) / 10) return undefined
  return value > before ? 'up' : 'down'
}
