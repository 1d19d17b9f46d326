import { dateOf, dayOf, weekOf, type Day } from '@api/time/days.ts'
import { stretchOf, type Stretch } from '@api/analytics/stretches.ts'
import type { Period } from '@api/time/periods.ts'

/** A day, week, month or year, as far as it lies in the period. */
export interface Bucket extends Period {
  /** Its name in answers. */
  key: string
}

/** The most days that are told one by one, and so on. */
const longest: Record<Stretch, number> = { day: 30, week: 210, month: 915, year: Infinity }

export function sizeFor(groupBy: Stretch | 'auto' = 'auto', { first, last }: Period): Stretch {
  if (groupBy !== 'auto') return groupBy
  const sizes = Object.keys(longest) as Stretch[]
  return sizes.find(size => last - first < longest[size])!
}

const lastDays: Record<Stretch, (day: Day) => Day> = {
  day: day => day,
  week: day => weekOf(day).monday + 6,
  month: day => dayOf({ ...dateOf(day), month: dateOf(day).month + 1, dayOfMonth: 1 }) - 1,
  year: day => dayOf({ ...dateOf(day), month: 12, dayOfMonth: 31 }),
}

/** Every day, week, month or year that a period touches. */
export function timeBuckets(size: Stretch, { first, last }: Period): Bucket[] {
  const buckets: Bucket[] = []
  for (let day = first; day <= last; day = buckets.at(-1)!.last + 1) {
    buckets.push({ key: stretchOf(size, day), first: day, last: Math.min(lastDays[size](day), last) })
  }
  return buckets
}

/**
 * The same for days that are compared with a period. A week from Tuesday on goes with seven days from their own first
 * one on; what they have more than the period comes last. Whole months go with whole months.
 */
export function bucketsBeside(size: Stretch, period: Period, others: Period): Bucket[] {
  const buckets = timeBuckets(size, period)
  const own = timeBuckets(size, others)
  if (size !== 'week' && own.length === buckets.length) return own
  const ends = buckets.map(({ last }) => last - period.first + others.first).filter(last => last < others.last)
  return [...ends, others.last].map((last, at) => {
    const first = at ? ends[at - 1]! + 1 : others.first
    return { key: first === last ? stretchOf('day', first) : '', first, last }
  })
}

const sumOfDays = (counts: Record<string, number>, { first, last }: Period) =>
  timeBuckets('day', { first, last }).reduce((sum, { key }) => sum + (counts[key] ?? 0), 0)

/**
 * Reads what an answer says of a bucket, by its name or day by day: nought where nothing. Weeks may be written with two
 * digits.
 */
export const valueIn =
  <Answer>(countsOf: (answer: Answer) => Record<string, number>) =>
  (answer: Answer, { key, first = 0, last = -1 }: Pick<Bucket, 'key'> & Partial<Period>): number => {
    const counts = countsOf(answer)
    return counts[key] ?? counts[`0${key}`] ?? sumOfDays(counts, { first, last })
  }
