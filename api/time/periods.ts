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
  const [, dayCount] = /^lastDays_(\d{1,4})$/.exec(name) ?? []
  if (dayCount) return { first: today - Number(dayCount), last: today }
  const periodOn = periods.get(name)
  return periodOn?.(today)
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

const movedBack = ({ first, last }: Period, dayCount: number): Period => ({
  first: first - dayCount,
  last: last - dayCount,
})

/** Returns the period to compare with. `name` is from the URL; undefined if it is unknown. */
export function previousPeriod(name: string, period: Period): Period | undefined {
  if (name === 'weekBefore') return periodBefore(period)
  if (name === 'yearBefore') return periodLastYear(period)
  return undefined
}

/** Returns the period of the same length that ends right before, or a week earlier if the period is short. */
function periodBefore(period: Period): Period {
  const length = period.last - period.first + 1
  return movedBack(period, isShort(period) ? 7 : length)
}

function periodLastYear(period: Period): Period {
  // 364 days are 52 weeks.
  if (isShort(period)) return movedBack(period, 364)
  const yearBefore = (day: Day) => dayOf({ ...dateOf(day), year: dateOf(day).year - 1 })
  // Calculate the end from the day after the period, so that a whole month is compared with a whole month.
  return { first: yearBefore(period.first), last: yearBefore(period.last + 1) - 1 }
}
