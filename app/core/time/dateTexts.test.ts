/*
 * Checks the conversion between times and the texts that users read, mostly at the limits where
 * the wording changes. The relative texts are measured from a fixed `now`, which is passed in, so
 * no fake clock is needed. Expected dates are built from local time, so they don't depend on the
 * zone of the device.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import {
  fixedDateText,
  getDateFromText,
  getDateText,
  getTimeStamp,
  minutesToString,
  agoInWords,
  timeToGo,
  toSeconds,
} from './dateTexts.ts'
import { formatDate } from './dates.ts'
import { deviceTimezone, getLocalTimezone } from '../timeZones/timeZones.ts'

const now = new Date(2026, 5, 15, 12, 0, 0).getTime()
const at = (seconds: number) => now / 1000 + seconds
const dateText = (seconds: number) => formatDate(new Date(at(seconds) * 1000), 'DD.MM.YYYY HH:mm')
const [minute, hour, day] = [60, 3600, 86_400]

// Noon as the current time separates calendar days from 24-hour periods: 47 hours ago is 13:00 two
// dates earlier, hence "2 days ago". Hours are rounded instead, so 119 minutes become 2 hours.
// From 14 days on, or more than 2 minutes ahead, the date is shown.
test.each([
  [-30, 'just now'],
  [-119, 'just now'],
  [-5 * minute, '5 minutes ago'],
  [-hour, '1 hour ago'],
  [-119 * minute, '2 hours ago'],
  [-25 * hour, 'yesterday'],
  [-47 * hour, '2 days ago'],
  [-2 * day, '2 days ago'],
  [-14 * day, dateText(-14 * day)],
  [5 * minute, dateText(5 * minute)],
])('%i seconds from now: %s', (seconds, text) => expect(agoInWords(at(seconds), now)).toBe(text))

// A unit needs at least two of itself: 1.5 days are shown as 36 hours, and 90 seconds stay
// seconds. The count is rounded up, so 170 seconds become 3 minutes.
test.each([
  [3.5 * day, 'in 4 days'],
  [1.5 * day, 'in 36 hours'],
  [90, 'in 90 seconds'],
  [170, 'in 3 minutes'],
  [-60, 'just now'],
  [-3 * minute, dateText(-3 * minute)],
])('%i seconds to go: %s', (seconds, text) => expect(timeToGo(at(seconds), now)).toBe(text))

test.each([
  [0, '0 min'],
  [60, '60 min'],
  [61, '1 h, 1 min'],
  [1440, '24 h, 0 min'],
  ['1500', '1 d, 1 h, 0 min'],
  ['soon', 'soon'],
])('%s minutes: %s', (minutes, text) => expect(minutesToString(minutes)).toBe(text))

test('converts days from and to texts and Unix seconds', () => {
  const midnight = new Date(2026, 11, 24)
  expect(getDateFromText('24.12.2026')).toEqual(midnight)
  expect(getDateFromText('2026-12-24')).toEqual(midnight)
  expect(getDateFromText('@0')).toEqual(new Date(0))
  expect([getDateFromText('0000-00-00'), getDateFromText(''), getDateFromText('soon')]).toEqual([false, false, false])
  expect(getTimeStamp('24.12.2026')).toBe(toSeconds(midnight))
  // Times before 1970 are raised to 0, while a missing date gives an empty text. Callers can tell
  // the two apart only by a strict comparison.
  expect([getTimeStamp('01.01.1950'), getTimeStamp(''), getTimeStamp(null)]).toEqual([0, '', ''])
  expect([getDateText(0, 'never'), getDateText('0'), fixedDateText(toSeconds(midnight))]).toEqual([
    'never',
    '',
    '24.12.2026',
  ])
})

// Offsets have the sign of `getTimezoneOffset()`, negative east of Greenwich. The current offset
// alone is ambiguous: -60 is winter time if July has -120, but summer time if January has 0.
test.each([
  [-60, -120, -60, 'Central European Time'],
  [-120, -120, -60, 'Central European Summer Time'],
  [0, 0, 0, 'Coordinated Universal Time (UTC)'],
  [-60, -60, 0, 'Western European Summer Time'],
  [-480, -480, -480, 'China Standard Time'],
  [-330, -330, -330, 'India Standard Time'],
  [-600, -600, -600, 'UTC+10:00'],
  [720, 720, 720, 'UTC-12:00'],
])('the time zone with offset %i, %i in July and %i in January: %s', (offset, july, january, name) => {
  expect(getLocalTimezone({ getTimezoneOffset: () => offset }, july, january)).toBe(name)
})

test('a device that doesn’t know its time zone uses UTC', () => {
  // Registered before the variable is changed, so that it is restored even if the expectation
  // fails.
  onTestFinished(() => void vi.unstubAllEnvs())
  vi.stubEnv('TZ', '')
  expect(deviceTimezone()).toBe('UTC')
})
