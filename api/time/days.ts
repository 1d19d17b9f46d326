/** A date as days since 1 January 1970, independent of time zones. */
export type Day = number

export interface CalendarDate {
  year: number
  /** January is 1. */
  month: number
  dayOfMonth: number
}

const msPerDay = 86_400_000

export const dayOf = ({ year, month, dayOfMonth }: CalendarDate): Day =>
  Date.UTC(year, month - 1, dayOfMonth) / msPerDay

export function dateOf(day: Day): CalendarDate {
  const date = new Date(day * msPerDay)
  return { year: date.getUTCFullYear(), month: date.getUTCMonth() + 1, dayOfMonth: date.getUTCDate() }
}

/** Monday is 1, Sunday 7. */
export const weekdayOf = (day: Day): number => ((((day + 3) % 7) + 7) % 7) + 1

/** Returns the ISO week of a day. It belongs to the year that contains its Thursday. */
export function weekOf(day: Day): { week: number; year: number; monday: Day } {
  const monday = day - weekdayOf(day) + 1
  const thursday = monday + 3
  const { year } = dateOf(thursday)
  const newYear = dayOf({ year, month: 1, dayOfMonth: 1 })
  return { week: Math.floor((thursday - newYear) / 7) + 1, year, monday }
}

/** Returns a day as "2026-12-24". */
export const formatDay = (day: Day): string => new Date(day * msPerDay).toISOString().slice(0, 10)

/** Parses "24.12.2026" or "2026-12-24". Returns undefined if the date is invalid. */
export function parseDay(text: string | null | undefined): Day | undefined {
  // Turn "24.12.2026" into "2026-12-24".
  const yearFirst = (text ?? '').split('.').reverse().join('-')
  const [, year, month, dayOfMonth] = /^(\d{4})-(\d{1,2})-(\d{1,2})$/.exec(yearFirst)?.map(Number) ?? []
  if (!year || !month || !dayOfMonth) return undefined
  const day = dayOf({ year, month, dayOfMonth })
  // Dates that don't exist, such as 31 February, become another date.
  const normalized = dateOf(day)
  const exists = normalized.month === month && normalized.dayOfMonth === dayOfMonth
  return exists ? day : undefined
}
