import { expect, test } from 'vitest'
import { parseDay } from './days.ts'
import { analyticsPeriod, namedPeriod, previousPeriod, type Period } from './periods.ts'

const wednesday = '14.02.2024'
const sunday = '31.03.2024'
const monday = '01.01.2024'

const read = (days: string): Period => {
  const [first, last] = days.split('-').map(parseDay)
  return { first: first!, last: last! }
}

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
])('%s, on %s', (name, today, days) => {
  expect(namedPeriod(name, parseDay(today)!)).toEqual(days && read(days))
})

test.each<[name: string, today: string, days: string | undefined]>([
  ['today', wednesday, '14.02.2024-14.02.2024'],
  ['yesterday', monday, '31.12.2023-31.12.2023'],
  ['last7Days', '13.03.2024', '06.03.2024-13.03.2024'],
  ['last30Days', wednesday, '15.01.2024-14.02.2024'],
  ['lastDays_90', sunday, '01.01.2024-31.03.2024'],
  ['lastWeek', '13.03.2024', '04.03.2024-10.03.2024'],
  ['lastWeek', sunday, '25.03.2024-31.03.2024'],
  ['lastWeek', monday, '25.12.2023-31.12.2023'],
  ['lastMonth', '13.03.2024', '01.02.2024-29.02.2024'],
  ['overall', wednesday, '05.02.2022-14.02.2024'],
  ['overall', '01.02.2022', '01.02.2022-01.02.2022'],
  ['custom', wednesday, undefined],
  ['next30Days', wednesday, undefined],
  ['lastDays_99999999999', wednesday, undefined],
  ['constructor', wednesday, undefined],
])('analytics: %s, on %s', (name, today, days) => {
  expect(analyticsPeriod(name, parseDay(today)!, parseDay('05.02.2022')!)).toEqual(days && read(days))
})

test.each<[name: string, days: string, before: string]>([
  ['weekBefore', '20.12.2026-20.12.2026', '13.12.2026-13.12.2026'],
  ['weekBefore', '13.12.2026-20.12.2026', '06.12.2026-13.12.2026'],
  ['weekBefore', '21.11.2026-21.12.2026', '21.10.2026-20.11.2026'],
  ['yearBefore', '20.12.2026-20.12.2026', '21.12.2025-21.12.2025'],
  ['yearBefore', '01.02.2024-29.02.2024', '01.02.2023-28.02.2023'],
])('%s for %s', (name, days, before) => {
  expect(previousPeriod(name, read(days))).toEqual(read(before))
})
