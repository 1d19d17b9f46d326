import { dateOf, type Day } from '../../core/time/localTime.ts'

/** Returns the ID of an occurrence: the date for which it was first planned, such as 20261224. */
export function dayIDOf(date: Day): number {
  const { year, month, dayOfMonth } = dateOf(date)
  return year * 10_000 + month * 100 + dayOfMonth
}

/** Returns a free ID for this date. If a moved occurrence already has it, two digits are appended. */
export function freeDayID(date: Day, used: Set<number>): number {
  let dayID = dayIDOf(date)
  for (let count = 1; used.has(dayID); count++) dayID = dayIDOf(date) * 100 + count
  return dayID
}
