import { expect, test } from 'vitest'
import { dateOf, dayOf, type Day } from './days.ts'
import { nextDay, type Series } from './repeats.ts'

const day = (text: string): Day => {
  const [year, month, dayOfMonth] = text.split('-').map(Number) as [number, number, number]
  return dayOf({ year, month, dayOfMonth })
}
const written = (one: Day) =>
  Object.values(dateOf(one))
    .map(part => String(part).padStart(2, '0'))
    .join('-')

function firstDays(first: string, rule: Partial<Series>, count = 4, from = first): string[] {
  const series: Series = { type: 'daily', rate: 1, dayOfWeek: [], lastDay: null, ...rule, firstDay: day(first) }
  const days: string[] = []
  for (let next = nextDay(series, day(from)); next !== null && days.length < count; next = nextDay(series, next + 1)) {
    days.push(written(next))
  }
  return days
}

test.for<[string, string, Partial<Series>, string[]]>([
  ['every third day', '2026-02-26', { rate: 3 }, ['2026-02-26', '2026-03-01', '2026-03-04', '2026-03-07']],
  [
    'every second week on Monday and Friday, begun on a Wednesday',
    '2026-07-01',
    { type: 'weekly', rate: 2, dayOfWeek: [5, 1] },
    ['2026-07-03', '2026-07-13', '2026-07-17', '2026-07-27'],
  ],
  [
    'weekly without weekdays',
    '2026-07-01',
    { type: 'weekly' },
    ['2026-07-01', '2026-07-08', '2026-07-15', '2026-07-22'],
  ],
  [
    'on the 31st, or a month’s last day',
    '2026-12-31',
    { type: 'monthly' },
    ['2026-12-31', '2027-01-31', '2027-02-28', '2027-03-31'],
  ],
  [
    'on the fifth Wednesday, or a month’s last',
    '2026-07-29',
    { type: 'monthCount' },
    ['2026-07-29', '2026-08-26', '2026-09-30', '2026-10-28'],
  ],
  ['on 29 February', '2024-02-29', { type: 'annual' }, ['2024-02-29', '2025-02-28', '2026-02-28', '2027-02-28']],
  ['until the last day, inclusive', '2026-07-01', { lastDay: day('2026-07-02') }, ['2026-07-01', '2026-07-02']],
  ['without repetition', '2026-07-01', { type: 'noRepeat' }, ['2026-07-01']],
])('%s', ([, first, rule, expected]) => {
  expect(firstDays(first, rule)).toEqual(expected)
})

test.for<Series['type']>(['daily', 'weekly', 'monthly', 'monthCount', 'annual'])(
  'finds the same days from any point of a long series: %s',
  type => {
    for (const rate of [1, 2, 5]) {
      const all = firstDays('2020-01-31', { type, rate }, 40)
      for (let at = 0; at < 40; at++) expect(firstDays('2020-01-31', { type, rate }, 1, all[at]!)).toEqual([all[at]])
    }
  },
)
