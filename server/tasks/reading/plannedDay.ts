import { dateOf, dayOf, type Day } from '../../core/localTime.ts'

/** The id of a planned day is its date: 20261224. */
export function dayIDOf(one: Day): number {
  const { year, month, dayOfMonth } = dateOf(one)
  return year * 10_000 + month * 100 + dayOfMonth
}

/** Where a moved day has kept the id of its date, the series' own day of that date has two more digits. */
export const furtherID = (dayID: number, count: number) => dayID * 100 + count

/** The date in the id; nothing for what was planned alone. */
export function plannedDay({ dayID }: { dayID: number }): Day | undefined {
  if (!dayID) return undefined
  const date = dayID < 100_000_000 ? dayID : Math.floor(dayID / 100)
  return dayOf({ year: Math.floor(date / 10_000), month: Math.floor(date / 100) % 100, dayOfMonth: date % 100 })
}
