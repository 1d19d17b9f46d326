import { expect, test } from 'vitest'
import { dateOf, parseDay, weekdayOf } from './days.ts'

test.for([
  ['22.12.2026', 2, { year: 2026, month: 12, dayOfMonth: 22 }],
  ['2026-12-22', 2, { year: 2026, month: 12, dayOfMonth: 22 }],
  ['1.3.1953', 7, { year: 1953, month: 3, dayOfMonth: 1 }],
] as const)('%s is weekday %i', ([text, weekday, date]) => {
  const day = parseDay(text)!
  expect([weekdayOf(day), dateOf(day)]).toEqual([weekday, date])
})

test.for(['31.02.2026', '12.24.2025', '2024-13-01', '0000-00-00', '22.12.26', '22.12.2026 10:00', '', null])(
  '%j is not a valid day',
  text => {
    expect(parseDay(text)).toBeUndefined()
  },
)
