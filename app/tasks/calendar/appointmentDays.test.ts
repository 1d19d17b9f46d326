/*
 * Checks how appointments are spread over days and sorted. Times are built as UTC seconds from day
 * numbers, and groupByDay gets its own clock with a fixed offset, so the results don't depend on
 * the time zone of the machine.
 */
import { dayOf, type Day } from '@api/time/days.ts'
import { expect, it } from 'vitest'
import { sortUpcomingFirst, groupByDay } from './appointmentDays.ts'

const december = (dayOfMonth: number): Day => dayOf({ year: 2026, month: 12, dayOfMonth })
/**
 * Works because a Day counts whole days since 1970-01-01, so a day times 86,400 is its midnight in
 * UTC.
 */
const at = (dayOfMonth: number, hour = 0) => december(dayOfMonth) * 86_400 + hour * 3600
/** Returns a function that finds the day of a time, for a UTC offset in hours. */
const clocks = (hours: number) => (time: number) => Math.floor((time + hours * 3600) / 86_400)

const timed = (title: string, startTime: number, endTime: number) => ({ title, startTime, endTime, isAllDay: false })
/**
 * Ends one second before the midnight after the last day: 8 to 10 runs until 23:59:59 on the 10th,
 * in UTC.
 */
const allDay = (title: string, first: number, last = first) => ({
  title,
  startTime: at(first),
  endTime: at(last + 1) - 1,
  isAllDay: true,
})

// Each row has a title, an appointment, the UTC offset in hours and the expected days of December,
// within a window from the 7th to the 13th. For example, 1:00 UTC on the 9th is 20:00 on the 8th
// at offset -5.
it.each([
  ['lists a meeting on its day', timed('a', at(8, 9), at(8, 10)), 0, [8]],
  ['lists an appointment from 22:00 to 2:00 on both days', timed('a', at(8, 22), at(9, 2)), 0, [8, 9]],
  ['an appointment that ends at midnight is not listed on the next day', timed('a', at(8, 22), at(9)), 0, [8]],
  ['lists an appointment that began earlier from the first day on', timed('a', at(5, 9), at(8, 9)), 0, [7, 8]],
  ['lists an appointment that ends later until the last day', timed('a', at(12, 9), at(20, 9)), 0, [12, 13]],
  ['omits appointments outside of these days', timed('a', at(14, 1), at(14, 2)), 0, []],
  ['an evening west of UTC stays on its day', timed('a', at(9, 1), at(9, 2)), -5, [8]],
  ['a morning east of UTC stays on its day', timed('a', at(8, 20), at(8, 21)), 10, [9]],
  ['an all-day appointment has the same date west of UTC', allDay('a', 8), -11, [8]],
  ['all-day appointments have the same dates east of UTC', allDay('a', 8, 10), 14, [8, 9, 10]],
])('%s', (_, appointment, hours, days) => {
  const placed = groupByDay([appointment], december(7), december(13), clocks(hours))
  expect([...placed].filter(([, list]) => list.length).map(([day]) => day)).toEqual(days.map(december))
  // Days without appointments keep an empty list, so the map has all seven days.
  expect(placed.size).toBe(7)
})

it('sorts all-day appointments first, then by start, in any time zone', () => {
  const list = [
    timed('late', at(9, 3), at(9, 4)),
    allDay('whole', 8),
    timed('early', at(8, 14), at(8, 15)),
    timed('since yesterday', at(8, 3), at(8, 7)),
  ]
  // At offset -5, "late" starts at 22:00 on the 8th, and "since yesterday" runs from 22:00 on the
  // 7th to 2:00 on the 8th, so all four fall on this day.
  const day = groupByDay(list, december(7), december(13), clocks(-5)).get(december(8))
  expect(day?.map(({ title }) => title)).toEqual(['whole', 'since yesterday', 'early', 'late'])
})

it('sorts upcoming appointments before past ones', () => {
  const list = [timed('long ago', at(1, 9), at(1, 10)), allDay('far', 20), timed('next', at(9, 9), at(9, 10))]
  const found = sortUpcomingFirst([...list, timed('lately', at(7, 9), at(7, 10))], new Date(at(8, 12) * 1000))
  expect(found.map(({ title }) => title)).toEqual(['next', 'far', 'lately', 'long ago'])
})
