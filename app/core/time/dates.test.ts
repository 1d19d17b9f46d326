/*
 * Checks formatting, parsing and calendar arithmetic on local dates. The clock is frozen on 31 May
 * 2023 at 10:20:30, because the parsers fill fields missing in a pattern from the current time.
 * Tests that depend on clock changes set their own time zone, which is undone after each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  addMonths,
  dateDiffInDays,
  formatDate,
  getDateFromFormat,
  getDaysInMonth,
  monthWeeks,
  parseDate,
  weekOfDate,
} from './dates.ts'

/**
 * Writes local time, unlike `toISOString()`, so the expected texts hold in whatever zone the tests
 * run.
 */
const isoText = (time: number | Date) => formatDate(new Date(time), 'YYYY-MM-DD HH:mm:ss')

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2023, 4, 31, 10, 20, 30) })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

describe('formatDate', () => {
  const afternoon = new Date(2024, 2, 5, 14, 7, 9)
  const midnight = new Date(2024, 11, 25)
  // Tokens without a formatter, such as "MMMM", "yyy" and "T", are copied unchanged. At midnight
  // the four hour styles differ: 12 for h, 0 for H and K, 1 for k.
  it.each([
    [afternoon, 'DD.MM.YYYY HH:mm', '05.03.2024 14:07'],
    [afternoon, 'd.M.yy h:mm a', '5.3.24 2:07 PM'],
    [afternoon, 'EE, NNN d', 'Tuesday, Mar 5'],
    [afternoon, 'E D MMM y, K KK k kk hh s', 'Tue 5 March 2024, 2 02 15 15 02 9'],
    [afternoon, 'MMMM yyy YYYY-MM-DDTH', 'MMMM yyy 2024-03-05T14'],
    [midnight, 'h hh H K k a', '12 12 0 0 1 AM'],
    [midnight, '', ''],
  ])('formats %s with "%s" as "%s"', (date, pattern, text) => {
    expect(formatDate(date, pattern)).toBe(text)
  })
})

describe('getDateFromFormat', () => {
  // Two-digit years above 70 belong to the last century, so 71 is 1971 and 70 is 2070. A missing
  // day becomes the 1st, not today's 31st. The name of the weekday is optional and has no effect
  // on the date.
  it.each([
    ['29.02.2024 07:08:09', 'dd.MM.yyyy HH:mm:ss', '2024-02-29 07:08:09'],
    ['05.03.24', 'DD.MM.yy', '2024-03-05 10:20:30'],
    ['5.3.71', 'd.M.y', '1971-03-05 10:20:30'],
    ['5.3.70', 'd.M.y', '2070-03-05 10:20:30'],
    ['march 5, 2024', 'MMM d, y', '2024-03-05 10:20:30'],
    ['Sep 30, 2024', 'NNN d, y', '2024-09-30 10:20:30'],
    ['tuesday 5.3.2024', 'E d.M.y', '2024-03-05 10:20:30'],
    ['5.3.2024', 'EEd.M.y', '2024-03-05 10:20:30'],
    ['12:30 am', 'hh:mm a', '2023-05-01 00:30:30'],
    ['12:30 PM', 'hh:mm a', '2023-05-01 12:30:30'],
    ['24:00:00', 'kk:mm:ss', '2023-05-01 23:00:00'],
  ])('parses "%s" with "%s"', (text, pattern, date) => {
    expect(isoText(getDateFromFormat(text, pattern))).toBe(date)
  })

  // "NNN" takes only "Mar" and then meets "ch" where a space is due. In "Md", the month takes both
  // digits and leaves none for the day. A single "D" can be formatted but not parsed, so it stands
  // for the letter itself.
  it.each([
    ['29.02.2023', 'dd.MM.yyyy'],
    ['31.04.2024', 'dd.MM.yyyy'],
    ['05.13.2024', 'dd.MM.yyyy'],
    ['05.03.2024 ', 'DD.MM.YYYY'],
    ['05.03.', 'DD.MM.YYYY'],
    ['March 5, 2024', 'NNN d, y'],
    ['24:00', 'HH:mm'],
    ['12', 'Md'],
    ['5.3.2024', 'D.M.YYYY'],
    ['', 'H'],
  ])('finds no date in "%s" with "%s"', (text, pattern) => {
    expect(getDateFromFormat(text, pattern)).toBe(0)
  })
})

// The preference only decides which patterns are tried first. As 25 is no month, 25/04 falls
// through to the day-first patterns, and a date that starts with the year matches before either
// group.
it.each([
  ['03/04/2024', false, '2024-03-04'],
  ['03/04/2024', true, '2024-04-03'],
  ['25/04/2024', false, '2024-04-25'],
  ['2024-03-04', true, '2024-03-04'],
  ['4-Mar-2024', false, '2024-03-04'],
  ['Mar 4', false, '2023-03-04'],
  ['tomorrow', false, undefined],
])('parseDate("%s") with day first %s returns %s', (text, dayFirst, date) => {
  const read = parseDate(text, dayFirst)
  expect(read && formatDate(read, 'YYYY-MM-DD')).toBe(date)
})

it.each([
  ['2024-01-31 08:00:00', 1, '2024-02-29 08:00:00'],
  ['2023-03-31 08:00:00', -1, '2023-02-28 08:00:00'],
  ['2023-11-30 08:00:00', 15, '2025-02-28 08:00:00'],
  // On 1 October 2023 there was no 02:30 in Sydney.
  ['2023-09-15 02:30:00', 1, '2023-10-15 02:30:00'],
])('%s plus %i months', (from, months, to) => {
  // Has to come before `new Date(from)`, which reads a text without a zone as local time.
  vi.stubEnv('TZ', 'Australia/Sydney')
  const date = new Date(from)
  expect(isoText(addMonths(date, months))).toBe(to)
  // The date passed in must stay unchanged, since `addMonths()` works on a copy.
  expect(isoText(date)).toBe(from)
})

// In Berlin, 31 March 2024 has only 23 hours and 27 October 25. Dividing milliseconds by 24 hours
// would miscount such days, as it would the two hours across midnight in the first row.
it.each([
  ['2024-03-30 23:00', '2024-03-31 01:00', 1],
  ['2024-03-31 00:00', '2024-04-01 00:00', 1],
  ['2024-10-28 00:00', '2024-10-27 00:00', -1],
  ['2024-02-28 23:59', '2024-03-01 00:00', 2],
  ['2024-03-31 00:00', '2024-03-31 23:59', 0],
])('days from %s to %s', (from, to, days) => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  expect(dateDiffInDays(new Date(from), new Date(to))).toBe(days)
})

it.each([
  [1900, 28],
  [2000, 29],
  [2023, 28],
  [2024, 29],
])('February %i has %i days', (year, days) => {
  expect(getDaysInMonth(new Date(year, 1))).toBe(days)
})

// The Thursday of a week decides its year. 1 January 2021 is a Friday, and the day before it still
// belongs to 2020, hence week 53.
it.each([
  [new Date(2021, 0, 1), { week: 53, year: 2020 }],
  [new Date(2021, 0, 4), { week: 1, year: 2021 }],
  [new Date(2024, 11, 30), { week: 1, year: 2025 }],
])('the calendar week of %s is %o', (date, week) => {
  expect(weekOfDate(date)).toEqual(week)
})

it('the weeks of a month start on the Monday before it', () => {
  // September 2024 begins on a Sunday, so its first row starts on 26 August and the 30th needs the
  // sixth row.
  const weeks = monthWeeks(2024, 8)
  expect(weeks.map(week => week[0]!.getDate())).toEqual([26, 2, 9, 16, 23, 30])
})
