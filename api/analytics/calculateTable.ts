import type { StatColumn } from './columns.ts'
import { calculate, type Scope } from './formulas.ts'
import type { Figures } from './statistics.ts'

export interface Cell {
  /** Missing where it can't be told. */
  value?: number
  /** In the range before. */
  before?: number
  /** What a day's average comes from, where a column shows both. */
  total?: number
}

export interface FigureRow {
  /** The hotel's or person's ID, or a cluster's name. */
  key: string
  cells: Cell[]
}

export interface FigureTable {
  columns: StatColumn[]
  rows: FigureRow[]
  /** All of them together. */
  total: FigureRow
  isCompared: boolean
}

/** What was answered for some days. */
export interface Span {
  days: number
  figures: Record<string, Figures>
  /** What all of them come to, where that isn't their sum. */
  all?: Figures
}

/** A number has to come as a text to be known: without one, nothing was measured. */
function valuesOf({ keys }: StatColumn, figures: Figures): number[] | undefined {
  const values = keys.map(key => figures[key] || undefined)
  return values.includes(undefined) ? undefined : values.map(Number)
}

function cellOf(column: StatColumn, scope: Scope, now: Figures, before?: { scope: Scope; figures: Figures }): Cell {
  const values = valuesOf(column, now)
  const former = before && column.isComparable ? valuesOf(column, before.figures) : undefined
  if (column.isComparable === 'combined') {
    return { value: values && former && calculate(column, values, scope, former) }
  }
  return {
    value: values && calculate(column, values, scope),
    before: former && calculate(column, former, before!.scope),
    ...(column.formula === 'compareAvgTotal' && { total: values?.[0] }),
  }
}

function addUp(all: Figures[]): Figures {
  const sums: Record<string, number> = {}
  for (const figures of all) {
    for (const [key, value] of Object.entries(figures)) if (value) sums[key] = (sums[key] ?? 0) + Number(value)
  }
  return Object.fromEntries(Object.entries(sums).map(([key, value]) => [key, String(value)]))
}

/**
 * Rows, totals and what they are compared with. A total is calculated from all figures together: hotels differ in size,
 * and an average of their averages would be none. Compared are only those that both ranges know.
 */
export function calculateTable(
  all: StatColumn[],
  now: Span,
  before?: Span,
  /** How many hotels stand behind a row that sums up several. */
  quorlsOf: Record<string, number> = {},
): FigureTable {
  const keys = Object.keys(now.figures).filter(key => !before || before.figures[key])
  const isKnown = ({ keys: [key = ''] }: StatColumn) => keys.some(row => now.figures[row]![key])
  const columns = all.filter(
    column => (column.isComparable !== 'combined' || before) && (!column.hideIfNoData || isKnown(column)),
  )
  const row = (key: string, quorls: number, figuresIn: (span: Span) => Figures): FigureRow => {
    const former = before && { scope: { days: before.days, quorls }, figures: figuresIn(before) }
    const figures = figuresIn(now)
    return { key, cells: columns.map(column => cellOf(column, { days: now.days, quorls }, figures, former)) }
  }
  const quorls = (key: string) => quorlsOf[key] ?? 1
  return {
    columns,
    rows: keys.map(key => row(key, quorls(key), span => span.figures[key]!)),
    total: row(
      '',
      keys.reduce((count, key) => count + quorls(key), 0),
      span => span.all ?? addUp(keys.map(key => span.figures[key]!)),
    ),
    isCompared: Boolean(before) && columns.some(column => column.isComparable === 'separate'),
  }
}

/** Whether it changed by more than a tenth: upwards, downwards, or not. */
export function changeOf({ value, before }: Cell): 'up' | 'down' | undefined {
  if (value === undefined || before === undefined) return undefined
  if (Math.abs(value - before) <= Math.abs(before) / 10) return undefined
  return value > before ? 'up' : 'down'
}
