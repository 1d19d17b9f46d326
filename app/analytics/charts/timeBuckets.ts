import { onDay, weekOf } from '@/core/time/dates.ts'
import { dateOf, dayOf, weekdayOf, type Day } from '@api/days.ts'
import type { Period } from '@api/periods.ts'

export type BucketSize = 'day' | 'week' | 'month' | 'year'

/** Some days that are told together, as far as they lie in the period. */
export interface Bucket extends Period {
  /** Its name in answers: "24.12.2026", "52.2026", "12.2026" or "2026". */
  key: string
}

/** The largest number of days that is still told by day, and so on. */
const longest = { day: 30, week: 210, month: 915, year: Infinity }

export function sizeFor(groupBy = 'auto', { first, last }: Period): BucketSize {
  if (groupBy !== 'auto') return groupBy as BucketSize
  const sizes = Object.keys(longest) as BucketSize[]
  return sizes.find(size => last - first < longest[size])!
}

const twoDigits = (value: number) => String(value).padStart(2, '0')

function bucketOf(size: BucketSize, day: Day): { key: string; last: Day } {
  const { year, month, dayOfMonth } = dateOf(day)
  if (size === 'day') return { key: `${twoDigits(dayOfMonth)}.${twoDigits(month)}.${year}`, last: day }
  if (size === 'month') {
    return { key: `${twoDigits(month)}.${year}`, last: dayOf({ year, month: month + 1, dayOfMonth: 1 }) - 1 }
  }
  if (size === 'year') return { key: String(year), last: dayOf({ year, month: 12, dayOfMonth: 31 }) }
  const { week, year: itsYear } = weekOf(onDay(day))
  return { key: `${week}.${itsYear}`, last: day + 7 - weekdayOf(day) }
}

/** Every day, week, month or year that a period touches. */
export function timeBuckets(size: BucketSize, { first, last }: Period): Bucket[] {
  const buckets: Bucket[] = []
  for (let day = first; day <= last; day = buckets.at(-1)!.last + 1) {
    const bucket = bucketOf(size, day)
    buckets.push({ key: bucket.key, first: day, last: Math.min(bucket.last, last) })
  }
  return buckets
}

/** What an answer says of a bucket. It may write weeks with two digits. */
export const valueIn = <T>(answer: Record<string, T>, { key }: Bucket): T | undefined =>
  answer[key] ?? answer[`0${key}`]
