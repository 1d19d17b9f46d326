import { expect, test } from 'vitest'
import { ticksOf, type TimeUnit } from './chartTicks.ts'

const at = (...date: [number, number, number]) => new Date(...date).getTime() / 1000

test.each<[TimeUnit, number[]]>([
  ['week', [at(2026, 11, 7), at(2026, 11, 14), at(2026, 11, 21)]],
  // No month or year begins within these three weeks.
  ['month', [at(2026, 11, 7), at(2026, 11, 14), at(2026, 11, 21)]],
  ['year', [at(2026, 11, 7), at(2026, 11, 14), at(2026, 11, 21)]],
])('a chart of three weeks has weekly dates when the unit is %s', (unit, ticks) => {
  expect(ticksOf(at(2026, 11, 2), at(2026, 11, 23), unit, 3)).toEqual(ticks)
})
