/** What a row's values were added up over. */
export interface Scope {
  days: number
  quorls: number
}

/** How a column wants its numbers. */
export interface Measure {
  /** Significant digits; whole numbers without them. */
  precision?: number
  /** The whole range's total in place of a day's average. */
  forceTotal?: boolean
  /** What each hotel of a cluster comes to on average; false for what is never told so. */
  perQuorl?: boolean
}

type Formula = (values: number[], column: Measure, scope: Scope, before: number[]) => number

/** Digits are counted from the whole part on: with two of them 456.7 is 457, 45.6 is 46 and 0.456 is 0.46. */
export function rounded(value: number, precision = 0): number {
  const whole = Math.floor(value)
  const power = 10 ** Math.max(0, precision - (whole ? String(whole).length : 0))
  // Never -0.
  return Math.round(value * power) / power + 0
}

const average = (value: number, { forceTotal, perQuorl }: Measure, { days, quorls }: Scope) =>
  value / (forceTotal ? 1 : days) / (perQuorl ? quorls : 1)

/** Each as its own column shows it, so that a table's columns add up. */
const averages = (values: number[], column: Measure, scope: Scope) =>
  values.map(value => rounded(average(value, column, scope), column.precision))

const sum = (values: number[]) => values.reduce((all, one) => all + one, 0)
const difference = ([first = NaN, ...others]: number[]) => first - sum(others)
const minutesEach = ([seconds = NaN, count = NaN]: number[]) => Math.round(seconds / 60 / count)

/** How values become the number that a column shows. What can't be told is no finite number. */
const formulas = {
  avgOverDays: ([value = NaN], column, scope) => rounded(average(value, column, scope), column.precision),
  /** The total stands beside it. */
  compareAvgTotal: ([value = NaN], column, scope) => rounded(average(value, column, scope), column.precision),
  totalTimeInMinutes: ([seconds = NaN], column, scope) => Math.round(average(seconds, column, scope) / 60),
  averageTimeInMinutes: minutesEach,
  percent: ([all = NaN, part = NaN]) => Math.round((part / all) * 100),
  add: (values, { precision }) => rounded(sum(values), precision),
  subtract: (values, { precision }) => rounded(difference(values), precision),
  addAvgOverDays: (values, column, scope) => rounded(sum(averages(values, column, scope)), column.precision),
  subtractAvgOverDays: (values, column, scope) =>
    rounded(difference(averages(values, column, scope)), column.precision),
  /** What each person did. */
  ratio(values, column, scope) {
    const [done = NaN, people = NaN] = averages(values, column, scope)
    return Math.round(done / people) || NaN
  },
  /** By how much a time grew. */
  avgTimeChangePercent: (values, _column, _scope, before) =>
    -Math.round(100 - (minutesEach(values) / minutesEach(before)) * 100) + 0,
} satisfies Record<string, Formula>

export type FormulaName = keyof typeof formulas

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
