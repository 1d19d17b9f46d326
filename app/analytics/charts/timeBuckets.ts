import { dateOf, dayOf, weekOf, type Day } from '@api/time/days.ts'
import { timeBucketOf, type TimeBucket } from '@api/analytics/timeBuckets.ts'
import type { Period } from '@api/time/periods.ts'

/** A part of a period: a day, week, month or year, cut off where the period begins or ends. */
export interface Bucket extends Period {
  /** Key of the bucket in responses. Empty for several days that aren't a calendar week, month or year. */
  key: string
}

/** Maximum length of a period in days, up to which `auto` groups it by day, week or month. */
const maxDays: Record<TimeBucket, number> = { day: 30, week: 210, month: 915, year: Infinity }

export function groupingFor(groupBy: TimeBucket | 'auto' = 'auto', { first, last }: Period): TimeBucket {
  if (groupBy !== 'auto') return groupBy
  const sizes = Object.keys(maxDays) as TimeBucket[]
  return sizes.find(size => last - first < maxDays[size])!
}

const lastDayOf: Record<TimeBucket, (day: Day) => Day> = {
  day: day => day,
  week: day => weekOf(day).monday + 6,
  month: day => dayOf({ ...dateOf(day), month: dateOf(day).month + 1, dayOfMonth: 1 }) - 1,
  year: day => dayOf({ ...dateOf(day), month: 12, dayOfMonth: 31 }),
}

/** Splits a period into days, weeks, months or years. */
export function timeBuckets(size: TimeBucket, { first, last }: Period): Bucket[] {
  const buckets: Bucket[] = []
  for (let day = first; day <= last; day = buckets.at(-1)!.last + 1) {
    buckets.push({ key: timeBucketOf(size, day), first: day, last: Math.min(lastDayOf[size](day), last) })
  }
  return buckets
}

/**
 * Splits the comparison period `otherPeriod` into buckets. The chart pairs them with those of `period` by position: the
 * first with the first, and so on.
 *
 * - Days, months and years follow the calendar if both periods have the same number of them. For example, January to
 *   March 2025 is compared month by month with January to March 2024, although February had one more day then.
 * - Otherwise, and always for weeks, each bucket gets as many days as its counterpart. For example, if a period begins
 *   on a Tuesday, its first week has six days, and is compared with the first six days of the other period.
 * - If `otherPeriod` is longer, its remaining days form one more bucket. The chart has no row for it, but the total
 *   includes it. If `otherPeriod` is shorter, the last buckets of `period` have no counterpart.
 */
export function comparisonBuckets(size: TimeBucket, period: Period, otherPeriod: Period): Bucket[] {
  const buckets = timeBuckets(size, period)
  const otherBuckets = timeBuckets(size, otherPeriod)
  if (size !== 'week' && otherBuckets.length === buckets.length) return otherBuckets
  // The last days of the counterparts, moved into the other period.
  const distance = otherPeriod.first - period.first
  const lastDays = buckets.map(({ last }) => last + distance).filter(last => last < otherPeriod.last)
  lastDays.push(otherPeriod.last)
  return lastDays.map((last, index) => {
    const first = index ? lastDays[index - 1]! + 1 : otherPeriod.first
    return { key: first === last ? timeBucketOf('day', first) : '', first, last }
  })
}

const sumOfDays = (counts: Record<string, number>, { first, last }: Period) =>
  timeBuckets('day', { first, last }).reduce((sum, { key }) => sum + (counts[key] ?? 0), 0)

/**
 * Returns a function that reads the value of a time bucket, such as a week, from a response. Comparisons are requested
 * by day, so the days of the bucket are added up. Missing values are 0, and keys of weeks may have a leading zero.
 */
export const bucketValue =
  <Answer>(countsOf: (answer: Answer) => Record<string, number>) =>
  (answer: Answer, { key, first = 0, last = -1 }: Pick<Bucket, 'key'> & Partial<Period>): number => {
    const counts = countsOf(answer)
    return counts[key] ?? counts[`0${key}`] ?? sumOfDays(counts, { first, last })
  }
