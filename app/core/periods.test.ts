import { expect, test } from 'vitest'
import { formatDate } from './dates.ts'
import { monthWeeks, periodOf } from './periods.ts'

const wednesday = new Date(2024, 1, 14, 23, 30)
const sunday = new Date(2024, 2, 31, 3)
const monday = new Date(2024, 0, 1)

test.each<[name: string, today: Date, days: string | undefined]>([
  ['today', wednesday, '14.02.2024-14.02.2024'],
  ['yesterday', monday, '31.12.2023-31.12.2023'],
  ['thisWeek', wednesday, '12.02.2024-18.02.2024'],
  ['thisWeek', sunday, '25.03.2024-31.03.2024'],
  ['thisWeek', monday, '01.01.2024-07.01.2024'],
  ['lastWeek', sunday, '18.03.2024-24.03.2024'],
  ['thisMonth', wednesday, '01.02.2024-29.02.2024'],
  ['lastMonth', monday, '01.12.2023-31.12.2023'],
  ['thisQuarter', sunday, '01.01.2024-31.03.2024'],
  ['lastQuarter', wednesday, '01.10.2023-31.12.2023'],
  ['lastYear', wednesday, '01.01.2023-31.12.2023'],
  ['last7Days', wednesday, '07.02.2024-14.02.2024'],
  ['lastDays_90', sunday, '01.01.2024-31.03.2024'],
  ['next30Days', wednesday, '14.02.2024-15.03.2024'],
  ['overall', wednesday, undefined],
])('%s, seen from %s', (name, today, days) => {
  const period = periodOf(name, today)
  expect(period && [period.from, period.to].map(day => formatDate(day, 'DD.MM.YYYY')).join('-')).toBe(days)
})

test('a month begins on the Monday before it', () => {
  const weeks = monthWeeks(2024, 8)
  expect(weeks.map(week => week[0]!.getDate())).toEqual([26, 2, 9, 16, 23, 30])
})
