import { expect, test } from 'vitest'
import { dayOf, localTime, momentOf } from './localTime.ts'

test.for([
  ['summer', '2026-07-01T07:00:00Z', 'Europe/Berlin', 9],
  ['winter', '2026-01-15T08:00:00Z', 'Europe/Berlin', 9],
  ['the morning the clocks go forward', '2026-03-29T07:00:00Z', 'Europe/Berlin', 9],
  ['the morning they go back', '2026-10-25T08:00:00Z', 'Europe/Berlin', 9],
  ['west of UTC', '2026-07-01T13:00:00Z', 'America/New_York', 9],
] as const)('reads and sets clocks: %s', ([, iso, timeZone, hour]) => {
  const time = Date.parse(iso) / 1000
  const local = localTime(time, timeZone)
  expect(local.seconds).toBe(hour * 3600)
  expect(momentOf(local, timeZone)).toBe(time)
})

test('an hour that does not exist still gives a moment of that night', () => {
  const night = { day: dayOf({ year: 2026, month: 3, dayOfMonth: 29 }), seconds: 2.5 * 3600 }
  expect(new Date(momentOf(night, 'Europe/Berlin') * 1000).toISOString()).toMatch(/^2026-03-29T0[01]:30/)
})
