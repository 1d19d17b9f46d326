import type { Day } from '../time/days.ts'
import { namedPeriod, type Period } from '../time/periods.ts'
import type { DashboardListConfig } from './records.ts'
import { oneOf, textLike } from './readers.ts'

/** The days of a statistic that one can choose by name. */
export const rangeNames = [
  'today',
  'thisWeek',
  'thisMonth',
  'thisQuarter',
  'thisYear',
  'yesterday',
  'lastWeek',
  'lastMonth',
  'lastQuarter',
  'lastYear',
  'last7Days',
  'last30Days',
]

/** "-60_-30": from so many days from today to so many. */
const stretch = /^(-?\d{1,4})_(-?\d{1,4})$/
const daysBack = /^\d{1,3}$/

/** What the last thirty days and today are compared with: as many before them. */
export const rangeBefore = '-61_-31'

/** How the days of a statistic are stored. "custom" has no days, and so means the last thirty. */
export const range = textLike(new RegExp(`^(custom|${rangeNames.join('|')})$|${daysBack.source}|${stretch.source}`))

/** The days that a statistic shows today: the last thirty, unless its code says otherwise. */
export function rangeDays(code: string | undefined, today: Day): Period {
  const [, from, to] = stretch.exec(code ?? '') ?? []
  if (from && to) return { first: today + Number(from), last: today + Number(to) }
  if (code && code !== '0' && daysBack.test(code)) return { first: today - Number(code), last: today }
  return namedPeriod(code ?? '', today) ?? namedPeriod('last30Days', today)!
}

/** The days of a list that one can choose by name. */
export const listRangeNames = [
  'today',
  'yesterday',
  'thisWeek',
  'lastWeek',
  'thisMonth',
  'lastMonth',
  'next7Days',
  'next30Days',
  'last7Days',
  'last30Days',
]
export const listRange = oneOf(...listRangeNames, 'custom')

/** The days that a list is narrowed to, if any. */
export function listDays(
  { dateRange, customDateRange }: Pick<DashboardListConfig, 'dateRange' | 'customDateRange'>,
  today: Day,
): Period | undefined {
  if (dateRange !== 'custom') return namedPeriod(dateRange ?? '', today)
  if (!customDateRange) return undefined
  const dayOf = (away: number | string) => today + (away === 'now' ? 0 : Number(away))
  return { first: dayOf(customDateRange.from), last: dayOf(customDateRange.to) }
}
