import { weekOf, formatDay, type Day } from '../time/days.ts'

/** The lengths of time by which charts group their values. */
export const timeBucketTypes = ['day', 'week', 'month', 'year'] as const
export type TimeBucket = (typeof timeBucketTypes)[number]

/** Returns the name of the time bucket that contains a day: "24.12.2026", "52.2026", "12.2026" or "2026". */
export function timeBucketOf(stretch: TimeBucket, day: Day): string {
  if (stretch === 'week') {
    const { week, year } = weekOf(day)
    return `${week}.${year}`
  }
  const [year, month, dayOfMonth] = formatDay(day).split('-')
  const parts = { day: [dayOfMonth, month, year], month: [month, year], year: [year] }
  return parts[stretch].join('.')
}
