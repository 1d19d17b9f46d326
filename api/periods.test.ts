import { expect, test } from 'vitest'
import { readDay } from './days.ts'
import { namedPeriod } from './periods.ts'

const wednesday = '14.02.2024'
const sunday = '31.03.2024'
const monday = '01.01.2024'

test.each<[name: string, today: string, days: string | undefined]>([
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
  const [first, last] = days?.split('-').map(readDay) ?? []
  expect(namedPeriod(name, readDay(today)!)).toEqual(days && { first, last })
})
