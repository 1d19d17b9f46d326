import { dateOf, dayOf, weekdayOf, type Day } from './days.ts'

/** Some days in a row. */
export interface Period {
  first: Day
  last: Day
}

type PeriodOn = (today: Day) => Period

const days =
  (from: number, to: number): PeriodOn =>
  today => ({ first: today + from, last: today + to })

/** The week that holds today, or one so many weeks from it. It begins on Monday. */
const week =
  (away: number): PeriodOn =>
  today => {
    const first = today - weekdayOf(today) + 1 + 7 * away
    return { first, last: first + 6 }
  }

/** The year is cut into runs of so many months: the run that holds today, or one so many runs from it. */
const months =
  (count: number, away: number): PeriodOn =>
  today => {
    const { year, month } = dateOf(today)
    const first = month - ((month - 1) % count) + count * away
    // Months before January and after December lie in the years beside.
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
 * The days that a named period has, seen from the day that it is in the hotel: "thisWeek", "lastDays_90". Nothing for
 * "overall", "custom" and unknown names.
 */
export function namedPeriod(name: string, today: Day): Period | undefined {
  const [, count] = /^lastDays_(\d{1,4})$/.exec(name) ?? []
  return (count ? days(-Number(count), 0) : periods.get(name))?.(today)
}

const figurePeriods = /^(today|yesterday|last7Days|last30Days|lastWeek|lastMonth|lastDays_\d{1,4})$/

/**
 * The days that figures are told of, by the names that addresses have for them. Last week ends today when that is a
 * Sunday, and "overall" begins with the hotel. Nothing for "custom", whose days are chosen, and for unknown names.
 */
export function figurePeriod(name: string, today: Day, begin: Day): Period | undefined {
  if (name === 'overall') return { first: Math.min(begin, today), last: today }
  if (name === 'lastWeek' && weekdayOf(today) === 7) return week(0)(today)
  return figurePeriods.test(name) ? namedPeriod(name, today) : undefined
}

/** Up to about a week is compared on the same weekdays: a Sunday is no Monday. */
const isShort = ({ first, last }: Period) => last - first <= 7

const movedBack = ({ first, last }: Period, by: number): Period => ({ first: first - by, last: last - by })

/** What some days are compared with, by the names that addresses have for it. */
const daysBefore = new Map<string, (period: Period) => Period>([
  ['weekBefore', period => movedBack(period, isShort(period) ? 7 : period.last - period.first + 1)],
  [
    'yearBefore',
    period => {
      if (isShort(period)) return movedBack(period, 364)
      const before = (day: Day) => dayOf({ ...dateOf(day), year: dateOf(day).year - 1 })
      // By the day after it, a whole month stays one.
      return { first: before(period.first), last: before(period.last + 1) - 1 }
    },
  ],
])

export const periodBefore = (name: string, period: Period): Period | undefined => daysBefore.get(name)?.(period)
