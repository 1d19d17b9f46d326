/** Numbers of days and hotels over which the values of a row are summed. */
export interface Scope {
  days: number
  quorls: number
}

/** How a column presents its numbers. For how the settings work together, see `StatColumn`. */
export interface Measure {
  /** Number of significant digits. The default is whole numbers. */
  precision?: number
  /** Whether to show the total of the range instead of the daily average. */
  forceTotal?: boolean
  /** Whether to show the average per hotel of a cluster. False if the column never does. */
  perQuorl?: boolean
}

type Formula = (values: number[], column: Measure, scope: Scope, before: number[]) => number

/**
 * Rounds to a number of digits, but never the whole part: with two digits, 456.7 is 457, 45.6 is 46 and 0.456 is 0.46.
 */
export function rounded(value: number, precision = 0): number {
  const whole = Math.floor(value)
  const power = 10 ** Math.max(0, precision - (whole ? String(whole).length : 0))
  // Adding 0 turns -0 into 0.
  return Math.round(value * power) / power + 0
}

const average = (value: number, { forceTotal, perQuorl }: Measure, { days, quorls }: Scope) =>
  value / (forceTotal ? 1 : days) / (perQuorl ? quorls : 1)

/** Rounds each value as its own column shows it, so that the columns of a table add up. */
const averages = (values: number[], column: Measure, scope: Scope) =>
  values.map(value => rounded(average(value, column, scope), column.precision))

const sumOf = (values: number[]) => values.reduce((sum, value) => sum + value, 0)
/** Subtracts all other values from the first one. */
const difference = ([first = NaN, ...others]: number[]) => first - sumOf(others)
const averageMinutes = ([seconds = NaN, count = NaN]: number[]) => Math.round(seconds / 60 / count)

/** Turns the values of a row into the number that a column shows. Returns NaN or Infinity if it can't be calculated. */
const formulas = {
  avgOverDays: ([value = NaN], column, scope) => rounded(average(value, column, scope), column.precision),
  /** Like `avgOverDays`, but the cell also contains the total. */
  compareAvgTotal: ([value = NaN], column, scope) => rounded(average(value, column, scope), column.precision),
  totalTimeInMinutes: ([seconds = NaN], column, scope) => Math.round(average(seconds, column, scope) / 60),
  averageTimeInMinutes: averageMinutes,
  percent: ([all = NaN, part = NaN]) => Math.round((part / all) * 100),
  add: (values, { precision }) => rounded(sumOf(values), precision),
  subtract: (values, { precision }) => rounded(difference(values), precision),
  addAvgOverDays: (values, column, scope) => rounded(sumOf(averages(values, column, scope)), column.precision),
  subtractAvgOverDays: (values, column, scope) =>
    rounded(difference(averages(values, column, scope)), column.precision),
  /** Average work per day worked: 240 cleanings on 12 days worked are 20. */
  ratio(values, column, scope) {
    const [done = NaN, people = NaN] = averages(values, column, scope)
    return Math.round(done / people) || NaN
  },
  /** Change of an average duration in percent. */
  avgTimeChangePercent: (values, _column, _scope, before) =>
    -Math.round(100 - (averageMinutes(values) / averageMinutes(before)) * 100) + 0,
} satisfies Record<string, Formula>

export type FormulaName = keyof typeof formulas

/** Returns the number that a column shows, or undefined if it can't be calculated. */
export function calculate(
  column: Measure & { formula?: FormulaName },
  values: number[],
  scope: Scope,
  before: number[] = [],
) {
  const formula: Formula | undefined = column.formula && formulas[column.formula]
  const value = formula ? formula(values, column, scope, before) : values[0]
  return Number.isFinite(value) ? value : undefined
}
