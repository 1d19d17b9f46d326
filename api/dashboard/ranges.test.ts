/*
 * Checks, from a fixed today, which days the range codes of statistics and lists stand for and
 * which codes the validator accepts.
 */
import { expect, test } from 'vitest'
import { parseDay } from '../time/days.ts'
import { timeBucketOf } from '../analytics/timeBuckets.ts'
import type { Period } from '../time/periods.ts'
import { listDays, range, rangeDays } from './ranges.ts'

/** A Sunday. */
const today = parseDay('15.02.2026')!
const written = (period?: Period) =>
  period && [period.first, period.last].map(day => timeBucketOf('day', day).slice(0, 5)).join(' ')

// "30" goes back from 15.02 to 16.01, which makes 31 days with both ends. "0", "custom" and
// undefined fall through to last30Days and give the same days.
test.each([
  ['30', '16.01 15.02'],
  ['0', '16.01 15.02'],
  ['-60_-30', '17.12 16.01'],
  ['thisWeek', '09.02 15.02'],
  ['thisQuarter', '01.01 31.03'],
  ['lastQuarter', '01.10 31.12'],
  ['custom', '16.01 15.02'],
  [undefined, '16.01 15.02'],
])('a statistic with range %s shows %s', (code, expected) => {
  expect(written(rangeDays(code, today))).toBe(expected)
})

// Each alternative of the pattern is anchored at both ends, so extra text or a third number is
// rejected.
test.each([
  ['30', true],
  ['-30_0', true],
  ['lastYear', true],
  ['30 days', false],
  ['1_2_3', false],
  ['thisWeek OR 1', false],
  [30, false],
])('is %s a valid range? %s', (code, expected) => {
  expect(range(code) !== undefined).toBe(expected)
})

test('a list supports days in the future, and "now"', () => {
  expect(written(listDays({ dateRange: 'next7Days' }, today))).toBe('15.02 22.02')
  expect(written(listDays({ dateRange: 'custom', customDateRange: { from: '-1', to: 'now' } }, today))).toBe(
    '14.02 15.02',
  )
  // Without a dateRange a list has no limit, whereas rangeDays falls back to a default period.
  expect(listDays({}, today)).toBeUndefined()
})
