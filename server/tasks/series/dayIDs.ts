import { dateOf, type Day } from '../../core/time/localTime.ts'

/** The id of a day is the date that it was first planned for: 20261224. */
export function dayIDOf(one: Day): number {
  const { year, month, dayOfMonth } = dateOf(one)
  return year * 10_000 + month * 100 + dayOfMonth
}

/** Where a moved day has kept the id of this date, a new one has two more digits. */
export function freeDayID(date: Day, used: Set<number>): number {
  let dayID = dayIDOf(date)
  for (let count = 1; used.has(dayID); count++) dayID = dayIDOf(date) * 100 + count
  return dayID
}
