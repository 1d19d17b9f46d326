import { dateOf, dayOf, weekdayOf, type Day } from './days.ts'

/**
 * How a task or an appointment repeats.
 *
 * Some months have no 31st, or no fifth Friday. Then their last day, or their last Friday, counts instead. The date of
 * such an occurrence doesn't say which day was intended, so `dayInMonth` does:
 *
 * | type         | dayInMonth | intended                               | occurrences in 2027             |
 * | ------------ | ---------- | -------------------------------------- | ------------------------------- |
 * | "monthly"    | 28         | the 28th                               | 28 Jan, 28 Feb, 28 Mar, 28 Apr  |
 * | "monthly"    | 31         | the 31st, or the last day              | 31 Jan, 28 Feb, 31 Mar, 30 Apr  |
 * | "monthCount" | 22 to 28   | the fourth Friday                      | 22 Jan, 26 Feb, 26 Mar, 23 Apr  |
 * | "monthCount" | 29 or more | the fifth Friday, or the last one      | 29 Jan, 26 Feb, 26 Mar, 30 Apr  |
 * | "annual"     | 29         | 29 February, or the 28th without one   | 28 Feb                          |
 *
 * For "monthCount", 1 to 7 is the first such weekday, 8 to 14 the second, and so on. The weekday is that of the first
 * date.
 *
 * Without `dayInMonth`, the day of the first date counts. The server only sends it for an occurrence whose month is too
 * short, and forms send it back, so that editing the one on 28 February doesn't move all later ones to the 28th. If it
 * doesn't match the first date, the server ignores it.
 */
export interface RepeatRule {
  type: 'noRepeat' | 'daily' | 'weekly' | 'monthly' | 'monthCount' | 'annual'
  /** Every n-th day, week, month or year. */
  rate: number
  /** The last day of the series: noon in Unix seconds, as if the hotel were in UTC. */
  end?: number
  /** Original date of an occurrence that may have been moved. Same format as `end`. */
  planned?: number
  isAllDay?: boolean
  /** Monday is 1, Sunday 7. */
  dayOfWeek?: number[]
  /** The intended day of the month, such as 31, if the month of the first date is too short for it. */
  dayInMonth?: number
}

/** A repeat rule in days, independent of time zones. See `RepeatRule`. */
export interface Series {
  type: RepeatRule['type']
  rate: number
  /** The weekdays of a "weekly" series. Monday is 1. If empty, the series uses the weekday of `firstDay`. */
  dayOfWeek: number[]
  firstDay: Day
  lastDay: Day | null
  /** The intended day of the month: see `RepeatRule`. The default is the day of `firstDay`. */
  dayInMonth?: number | null
}

/** Months since January 1970. */
const monthOf = (day: Day) => {
  const { year, month } = dateOf(day)
  return (year - 1970) * 12 + month - 1
}

const daysInMonth = (month: number) =>
  dayOf({ year: 1970, month: month + 2, dayOfMonth: 1 }) - dayOf({ year: 1970, month: month + 1, dayOfMonth: 1 })

const inMonth = (month: number, dayOfMonth: number): Day =>
  dayOf({ year: 1970, month: month + 1, dayOfMonth: Math.min(dayOfMonth, daysInMonth(month)) })

/** Returns the n-th weekday of a month, or the last one if there is no fifth. */
function nthWeekday(month: number, weekday: number, n: number): Day {
  const first = inMonth(month, 1)
  const day = first + ((weekday - weekdayOf(first) + 7) % 7) + 7 * (n - 1)
  return monthOf(day) === month ? day : day - 7
}

/** Returns the dates of a series in one interval, such as a week or a month. Interval 0 contains the first date. */
function daysInInterval(series: Series, interval: number): Day[] {
  const { type, firstDay } = series
  const dayOfMonth = series.dayInMonth ?? dateOf(firstDay).dayOfMonth
  /** How many days, weeks, months or years after the first date the interval is. */
  const distance = interval * series.rate
  switch (type) {
    case 'noRepeat':
      return interval === 0 ? [firstDay] : []
    case 'daily':
      return [firstDay + distance]
    case 'weekly':
      return daysInWeek(series, distance)
    case 'monthCount':
      return [nthWeekday(monthOf(firstDay) + distance, weekdayOf(firstDay), Math.ceil(dayOfMonth / 7))]
    case 'monthly':
      return [inMonth(monthOf(firstDay) + distance, dayOfMonth)]
    case 'annual':
      return [inMonth(monthOf(firstDay) + distance * 12, dayOfMonth)]
  }
}

/** Returns the dates of a weekly series in the week that is `weeksLater` weeks after the first date. */
function daysInWeek({ dayOfWeek, firstDay }: Series, weeksLater: number): Day[] {
  const firstWeekday = weekdayOf(firstDay)
  const monday = firstDay - firstWeekday + 1 + weeksLater * 7
  const weekdays = dayOfWeek.length ? [...dayOfWeek].sort((a, b) => a - b) : [firstWeekday]
  return weekdays.map(weekday => monday + weekday - 1).filter(day => day >= firstDay)
}

/** Average length in days of the interval between two dates of a series. */
export const averageIntervalDays = {
  noRepeat: Infinity,
  daily: 1,
  weekly: 7,
  monthly: 30.44,
  monthCount: 30.44,
  annual: 365.25,
}

/** Returns the first day of the series on or after `from`, or null if the series has ended. */
export function nextDay(series: Series, from: Day): Day | null {
  const passedIntervals = Math.floor((from - series.firstDay) / (averageIntervalDays[series.type] * series.rate))
  // Intervals differ in length, so start one interval too early. The day is found within a few intervals.
  const start = Math.max(0, passedIntervals - 1)
  for (let interval = start; interval < start + 5; interval++) {
    const day = daysInInterval(series, interval).find(candidate => candidate >= from)
    if (day === undefined) continue
    const isAfterEnd = series.lastDay !== null && day > series.lastDay
    return isAfterEnd ? null : day
  }
  return null
}

export const hasDay = (series: Series, day: Day): boolean => nextDay(series, day) === day

/** Returns the days of the series in a period, including both ends. */
export function daysIn(series: Series, from: Day, to: Day = Infinity, maxCount = Infinity): Day[] {
  const days: Day[] = []
  let day = nextDay(series, from)
  while (day !== null && day <= to && days.length < maxCount) {
    days.push(day)
    day = nextDay(series, day + 1)
  }
  return days
}

/** Whether the first day of a series matches its `dayInMonth`. */
export const startsOnIntendedDay = ({
  type,
  firstDay,
  dayInMonth,
}: Pick<Series, 'type' | 'firstDay' | 'dayInMonth'>): boolean =>
  daysInInterval({ type, rate: 1, dayOfWeek: [], firstDay, lastDay: null, dayInMonth }, 0).includes(firstDay)

/**
 * Returns `RepeatRule.dayInMonth` for one occurrence: undefined, unless its month is too short for the intended day.
 */
export function intendedDayOfMonth(
  { type, firstDay, dayInMonth }: Pick<Series, 'type' | 'firstDay' | 'dayInMonth'>,
  day: Day,
): number | undefined {
  if (!['monthly', 'monthCount', 'annual'].includes(type)) return undefined
  const intendedDay = dayInMonth ?? dateOf(firstDay).dayOfMonth
  const { dayOfMonth } = dateOf(day)
  // For "monthCount", days after the 28th mean the fifth weekday, such as the fifth Friday.
  const isEarlier = type === 'monthCount' ? dayOfMonth <= 28 && intendedDay > 28 : dayOfMonth < intendedDay
  if (!isEarlier) return undefined
  // Ignore an occurrence that kept its date when the series was moved: it isn't early because of a short month.
  if (!startsOnIntendedDay({ type, firstDay: day, dayInMonth: intendedDay })) return undefined
  return Math.min(intendedDay, 31)
}
