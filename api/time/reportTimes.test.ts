import { expect, test } from 'vitest'
import { dateOf, parseDay, formatDay } from './days.ts'
import type { ReportTime } from '../entries/reports.ts'
import { nextReportAfter, alignStartDate, nextReport } from './reportTimes.ts'

const often = { isRepeat: 'Y', reportStartDate: '2026-12-24', reportDateTime: '0000-00-00 06:30:00' } as const

test.for<[string, Partial<ReportTime>, string[]]>([
  ['once', { isRepeat: 'N', reportDateTime: '2027-01-02 09:05:00' }, ['2.1.2027']],
  ['every third day', { ...often, repeatBasis: 'daily', step: 3 }, ['24.12.2026', '27.12.2026', '30.12.2026']],
  [
    'on Mondays and Fridays of every other week',
    { ...often, repeatBasis: 'weekly', step: 2, repeatDay: '1000100' },
    ['25.12.2026', '4.1.2027', '8.1.2027'],
  ],
  [
    'on the 31st, or a month’s last day',
    { ...often, repeatBasis: 'monthly', repeatDate: '31' },
    ['31.12.2026', '31.1.2027', '28.2.2027'],
  ],
  ['on the 1st, which has passed', { ...often, repeatBasis: 'monthly', repeatDate: '1' }, ['1.1.2027', '1.2.2027']],
  [
    'on the fifth Friday, or the last',
    { ...often, repeatBasis: 'monthly', repeatDay: '5', repeatDate: '5' },
    ['25.12.2026', '29.1.2027', '26.2.2027'],
  ],
  [
    'on 29 February',
    { ...often, repeatBasis: 'yearly', reportDateTime: '0000-02-29 06:30:00' },
    ['28.2.2027', '29.2.2028'],
  ],
  ['weekly without a weekday', { ...often, repeatBasis: 'weekly', repeatDay: '0000000' }, []],
  ['with an invalid time', { ...often, repeatBasis: 'daily', reportDateTime: '0000-00-00 25:00:00' }, []],
])('%s', ([, changes, wanted]) => {
  const time = { timeZone: 'Europe/Berlin', reportDateTime: '', isRepeat: 'Y', ...changes } as ReportTime
  const days: string[] = []
  let next = nextReport(time, parseDay('24.12.2026')!)
  while (next && days.length < wanted.length) {
    const { year, month, dayOfMonth } = dateOf(next.day)
    days.push(`${dayOfMonth}.${month}.${year}`)
    next = nextReport(time, next.day + 1)
  }
  expect(days).toEqual(wanted)
})

test('every second week or third month is counted from the first matching day, and an edit keeps this rhythm', () => {
  const now = Date.UTC(2026, 11, 24, 12) / 1000
  const coming = (time: ReportTime, from = now) => formatDay(nextReportAfter(time, from)!.day)
  const chosen = { ...often, timeZone: 'Europe/Berlin' }
  const quarterly = { ...chosen, repeatBasis: 'monthly', step: 3, repeatDate: '1' } as const
  const saved = alignStartDate(quarterly, now)
  expect(coming(saved)).toBe('2027-01-01')
  expect(coming(alignStartDate({ ...chosen, repeatBasis: 'weekly', step: 2, repeatDay: '1000000' }, now))).toBe(
    '2026-12-28',
  )
  const february = Date.UTC(2027, 1, 5) / 1000
  const later = { ...saved, reportDateTime: '0000-00-00 08:00:00' }
  expect(coming(alignStartDate(later, february, saved), february)).toBe('2027-04-01')
})
