import { expect, test } from 'vitest'
import { deadlineSection } from './sections.ts'

const at = (text: string) => Date.parse(text) / 1000

test.for([
  ['Wednesday', '2026-07-01', ['Tomorrow', 'This week', 'This week', 'Later']],
  ['Saturday', '2026-07-04', ['Tomorrow', 'Later', 'Later', 'Later']],
  ['Sunday', '2026-07-05', ['Tomorrow', 'Later', 'Later', 'Later']],
] as const)('on a %s the next days fall into their sections', ([, date, expected]) => {
  // 23:30 in Berlin, still the day before in UTC.
  const now = at(`${date}T21:30:00Z`)
  const view = { now, timezone: 'Europe/Berlin' }
  const sections = [1, 2, 4, 5].map(days => deadlineSection(now + days * 86_400, view))
  expect(sections).toEqual(expected)
  expect([0, now - 60, now + 60, now + 3600].map(deadline => deadlineSection(deadline, view))).toEqual([
    'Tasks without deadline',
    'Overdue',
    'Today',
    'Tomorrow',
  ])
})
