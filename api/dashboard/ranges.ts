import type { Day } from '../time/days.ts'
import { namedPeriod, type Period } from '../time/periods.ts'
import type { DashboardListConfig } from './records.ts'
import { oneOf, textMatching } from './validators.ts'

/** Keys of the date ranges that users can select for a statistic. */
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

/** A range in days relative to today: "-60_-30" is from 60 to 30 days ago. */
const offsetRange = /^(-?\d{1,4})_(-?\d{1,4})$/
/** A number of days until today: "30" is from 30 days ago until today. */
const daysBack = /^\d{1,3}$/

/** The default period to compare with. It precedes the default range of a statistic: today and the last thirty days. */
export const previousRange = '-61_-31'

/** Validates the stored range of a statistic. "custom" has no dates, so it stands for the last thirty days. */
export const range = textMatching(
  new RegExp(`^(custom|${rangeNames.join('|')})$|${daysBack.source}|${offsetRange.source}`),
)

/** Returns the days of a range, relative to today. The default is the last thirty days. */
export function rangeDays(code: string | undefined, today: Day): Period {
  const [, from, to] = offsetRange.exec(code ?? '') ?? []
  if (from && to) return { first: today + Number(from), last: today + Number(to) }
  if (code && code !== '0' && daysBack.test(code)) return { first: today - Number(code), last: today }
  return namedPeriod(code ?? '', today) ?? namedPeriod('last30Days', today)!
}

/** Keys of the date ranges to which users can limit a list. */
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

/** Returns the days to which a list is limited, or undefined if it isn't limited. */
export function listDays(
  { dateRange, customDateRange }: Pick<DashboardListConfig, 'dateRange' | 'customDateRange'>,
  today: Day,
): Period | undefined {
  if (dateRange !== 'custom') return namedPeriod(dateRange ?? '', today)
  if (!customDateRange) return undefined
  const dayOf = (offset: number | string) => (offset === 'now' ? today : today + Number(offset))
  return { first: dayOf(customDateRange.from), last: dayOf(customDateRange.to) }
}
