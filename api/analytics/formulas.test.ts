/*
 * Checks rounding, each tested formula and the comparison of two ranges with tables of cases. The
 * values go straight to `calculate`, so the columns need no keys.
 */
import { expect, test } from 'vitest'
import type { StatColumn } from './columns.ts'
import { calculate, rounded, type FormulaName } from './formulas.ts'

/**
 * `more` comes last, so a case can override any default.
 */
const column = (formula?: FormulaName, more?: Partial<StatColumn>): StatColumn => ({
  uniqueId: 1,
  keys: [],
  headerText: '',
  isComparable: 'separate',
  formula,
  ...more,
})

// `Math.round` rounds halves up, so -2.5 becomes -2. `toBe` tells -0 from 0, so the last case
// fails if the sign stays.
test.each([
  [0.456, 2, 0.46],
  [4.56, 2, 4.6],
  [45.6, 2, 46],
  [456.7, 2, 457],
  [2.5, 0, 3],
  [-2.5, 0, -2],
  [-0.4, undefined, 0],
])('%d with %s digits is %d', (value, precision, shown) => expect(rounded(value, precision)).toBe(shown))

// All cases have 4 hotels, but only `perQuorl` divides by them: 600 / 30 / 4 = 5.
test.each<[FormulaName | undefined, values: number[], days: number, more: Partial<StatColumn>, shown?: number]>([
  ['avgOverDays', [62], 31, {}, 2],
  ['avgOverDays', [45], 30, {}, 2],
  ['avgOverDays', [45], 30, { precision: 2 }, 1.5],
  ['avgOverDays', [45], 30, { forceTotal: true }, 45],
  ['avgOverDays', [600], 30, { perQuorl: true }, 5],
  ['averageTimeInMinutes', [5400, 3], 7, {}, 30],
  ['averageTimeInMinutes', [0, 0], 7, {}, undefined],
  ['totalTimeInMinutes', [7200], 2, {}, 60],
  ['percent', [40, 30], 7, {}, 75],
  ['percent', [0, 30], 7, {}, undefined],
  ['add', [4, 3, 2], 7, {}, 9],
  ['subtract', [4, 3, 2], 7, {}, -1],
  // Calculated with the rounded values that the neighbouring columns show: 1.2 and 0.33.
  ['subtractAvgOverDays', [35, 10], 30, { precision: 2 }, 0.87],
  ['addAvgOverDays', [30, 60], 30, {}, 3],
  ['ratio', [240, 12], 30, { forceTotal: true, precision: 2 }, 20],
  ['ratio', [0, 12], 30, {}, undefined],
  [undefined, [45], 30, {}, 45],
])('%s of %j over %d days %j: %s', (formula, values, days, more, shown) =>
  expect(calculate(column(formula, more), values, { days, quorls: 4 })).toBe(shown),
)

// Each pair holds seconds and count: 30 minutes after 25 are 20 percent more. An earlier average
// of 0 gives no result, as the division yields Infinity.
test.each([
  [[1800, 1], [1500, 1], 20],
  [[1200, 1], [1500, 1], -20],
  [[1500, 1], [1500, 1], 0],
  [[1500, 1], [0, 1], undefined],
])('an average time of %j after %j has changed by %s percent', (now, before, shown) =>
  expect(calculate(column('avgTimeChangePercent'), now, { days: 1, quorls: 1 }, before)).toBe(shown),
)
