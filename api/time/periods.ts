import { dateOf, dayOf, weekdayOf, type Day } from './days.ts'

/** A range of days, including both ends. */
export interface Period {
  first: Day
  last: Day
}

type PeriodOn = (today: Day) => Period

const days =
  (from: number, to: number): PeriodOn =>
  today => ({ first: today + from, last: today + to })

/** Returns the current week, or one that is `away` weeks from it. Weeks begin on Monday. */
const week =
  (away: number): PeriodOn =>
  today => {
    const first = today - weekdayOf(today) + 1 + 7 * away
    return { first, last: first + 6 }
  }

/** Returns the current month, quarter or year (`count` months), or one that is `away` such periods from it. */
const months =
  (count: number, away: number): PeriodOn =>
  today => {
    const { year, month } = dateOf(today)
    const first = month - ((month - 1) % count) + count * away
    // `dayOf()` converts months below 1 or above 12 to the previous or next year.
    const beginOf = (month: number) => dayOf({ year, month, dayOfMonth: 1 })
    return { first: beginOf(first), last: beginOf(first + count) - 1 }
  }

const periods = new Map([
  ['today', days(0, 0)],
  ['yesterday', days(-1, -1)],
  ['last7Days', days(-7, 0)],
  ['last30Days', days(-30, 0)],
  ['next7Days', days(0, 7)],
  ['next30Days', days(0, 30)],
  ['thisWeek', week(0)],
  ['lastWeek', week(-1)],
  ['thisMonth', months(1, 0)],
  ['lastMonth', months(1, -1)],
  ['thisQuarter', months(3, 0)],
  ['lastQuarter', months(3, -1)],
  ['thisYear', months(12, 0)],
  ['lastYear', months(12, -1)],
])

/**
 * Returns the days of a named period, such as "thisWeek" or "lastDays_90". `today` is the current day in the hotel.
 * Undefined for "overall", "custom" and unknown names.
 */
export function namedPeriod(name: string, today: Day): Period | undefined {
  const [, count] = /^lastDays_(\d{1,4})$/.exec(name) ?? []
  return (count ? days(-Number(count), 0) : periods.get(name))?.(today)
}

const analyticsPeriods = /^(today|yesterday|last7Days|last30Days|lastWeek|lastMonth|lastDays_\d{1,4})$/

/**
 * Returns the days of a named period in analytics. On Sundays, "lastWeek" is the week that ends today. "overall" begins
 * with `begin`, the first day of the hotel. Undefined for "custom" and unknown names.
 */
export function analyticsPeriod(name: string, today: Day, begin: Day): Period | undefined {
  if (name === 'overall') return { first: Math.min(begin, today), last: today }
  if (name === 'lastWeek' && weekdayOf(today) === 7) return week(0)(today)
  return analyticsPeriods.test(name) ? namedPeriod(name, today) : undefined
}

/** Whether a period is so short that it has to be compared with the same weekdays. */
const isShort = ({ first, last }: Period) => last - first <= 7

const movedBack = ({ first, last }: Period, by: number): Period => ({ first: first - by, last: last - by })

/** Functions that return the period to compare with, by their names in URLs. */
const comparisonPeriods = new Map<string, (period: Period) => Period>([
  ['weekBefore', period => movedBack(period, isShort(period) ? 7 : period.last - period.first + 1)],
  [
    'yearBefore',
    period => {
      if (isShort(period)) return movedBack(period, 364)
      const before = (day: Day) => dayOf({ ...dateOf(day), year: dateOf(day).year - 1 })
      // Calculate the end from the day after the period, so that a whole month is compared with a whole month.
      return { first: before(period.first), last: before(period.last + 1) - 1 }
    },
  ],
])

export const previousPeriod = (name: string, period: Period): Period | undefined =>
  comparisonPeriods.get(name)?.(period)
