import { expect, test } from 'vitest'
import { dayOf } from './days.ts'
import { localTime, toUnixTime } from './localTime.ts'

test.for([
  ['summer', '2026-07-01T07:00:00Z', 'Europe/Berlin', 9],
  ['winter', '2026-01-15T08:00:00Z', 'Europe/Berlin', 9],
  ['the morning the clocks go forward', '2026-03-29T07:00:00Z', 'Europe/Berlin', 9],
  ['the morning they go back', '2026-10-25T08:00:00Z', 'Europe/Berlin', 9],
  ['west of UTC', '2026-07-01T13:00:00Z', 'America/New_York', 9],
] as const)('converts to local time and back: %s', ([, iso, timeZone, hour]) => {
  const time = Date.parse(iso) / 1000
  const local = localTime(time, timeZone)
  expect(local.seconds).toBe(hour * 3600)
  expect(toUnixTime(local, timeZone)).toBe(time)
})

test.for([
  ['a skipped hour becomes the next one', 'Europe/Berlin', [2026, 3, 29], 2.5, '2026-03-29T01:30'],
  ['a skipped hour, west of UTC', 'America/New_York', [2026, 3, 8], 2.5, '2026-03-08T07:30'],
  ['a skipped midnight stays on the same day', 'America/Santiago', [2026, 9, 6], 0.5, '2026-09-06T04:30'],
  ['the first one counts if an hour occurs twice', 'Europe/Berlin', [2026, 10, 25], 2.5, '2026-10-25T00:30'],
  ['an hour that occurs twice, far in the east', 'Pacific/Auckland', [2026, 4, 5], 2.5, '2026-04-04T13:30'],
] as const)('%s', ([, timeZone, [year, month, dayOfMonth], hours, expected]) => {
  const time = toUnixTime({ day: dayOf({ year, month, dayOfMonth }), seconds: hours * 3600 }, timeZone)
  expect(new Date(time * 1000).toISOString().slice(0, 16)).toBe(expected)
})
