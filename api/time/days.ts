/** A day of the calendar, counted from 1 January 1970: the same one wherever the clocks stand. */
export type Day = number

export interface CalendarDate {
  year: number
  /** January is 1. */
  month: number
  dayOfMonth: number
}

const millisecondsOfDay = 86_400_000

export const dayOf = ({ year, month, dayOfMonth }: CalendarDate): Day =>
  Date.UTC(year, month - 1, dayOfMonth) / millisecondsOfDay

export function dateOf(day: Day): CalendarDate {
  const date = new Date(day * millisecondsOfDay)
  return { year: date.getUTCFullYear(), month: date.getUTCMonth() + 1, dayOfMonth: date.getUTCDate() }
}

/** Monday is 1, Sunday 7. */
export const weekdayOf = (day: Day): number => ((((day + 3) % 7) + 7) % 7) + 1

/** The week that holds a day. It belongs to the year that has most of its days, and so its Thursday. */
export function weekOf(day: Day): { week: number; year: number; monday: Day } {
  const monday = day - weekdayOf(day) + 1
  const { year } = dateOf(monday + 3)
  return { week: Math.floor((monday + 3 - dayOf({ year, month: 1, dayOfMonth: 1 })) / 7) + 1, year, monday }
}

/** "2026-12-24" */
export const writeDay = (day: Day): string => new Date(day * millisecondsOfDay).toISOString().slice(0, 10)

/** Reads a day as it travels: "24.12.2026", in some places "2026-12-24". */
export function readDay(text: string | null | undefined): Day | undefined {
  const yearFirst = (text ?? '').split('.').reverse().join('-')
  const [, year, month, dayOfMonth] = /^(\d{4})-(\d{1,2})-(\d{1,2})$/.exec(yearFirst)?.map(Number) ?? []
  if (!year || !month || !dayOfMonth) return undefined
  const day = dayOf({ year, month, dayOfMonth })
  // The 31st of February is none, nor is any day of a 24th month.
  const real = dateOf(day)
  return real.month === month && real.dayOfMonth === dayOfMonth ? day : undefined
}
