import { dateOf, dayOf, weekdayOf, type Day } from './days.ts'

export interface RepeatRule {
  type: 'noRepeat' | 'daily' | 'weekly' | 'monthly' | 'monthCount' | 'annual'
  /** Every n-th day, week, month or year. */
  rate: number
  /** The last repetition: noon of its day, as if the hotel's clocks showed UTC. */
  end?: number
  /** The date that one day of a series stands for, wherever somebody has moved it. Told as `end` is. */
  planned?: number
  isAllDay?: boolean
  /** Monday is 1, Sunday 7. */
  dayOfWeek?: number[]
  /**
   * The day of the month that is meant, where the entry's own month is too short for it: 31 for one that is due on
   * 28 February. From 29 on it stands for the month's last Monday, too, where the fourth one had to do.
   */
  dayInMonth?: number
}

/** A rule by days of the calendar, wherever the clocks stand. */
export interface Series {
  type: RepeatRule['type']
  rate: number
  /** Monday is 1. Only for "weekly"; without any, the weekday of the first day counts. */
  dayOfWeek: number[]
  firstDay: Day
  lastDay: Day | null
  /** As in a `RepeatRule`; without it, that of the first day counts. */
  dayInMonth?: number | null
}

/** Months are counted from January 1970. */
const monthOf = (day: Day) => {
  const { year, month } = dateOf(day)
  return (year - 1970) * 12 + month - 1
}

const lengthOf = (month: number) =>
  dayOf({ year: 1970, month: month + 2, dayOfMonth: 1 }) - dayOf({ year: 1970, month: month + 1, dayOfMonth: 1 })

const inMonth = (month: number, dayOfMonth: number): Day =>
  dayOf({ year: 1970, month: month + 1, dayOfMonth: Math.min(dayOfMonth, lengthOf(month)) })

/** The n-th weekday of a month; a fifth that a month lacks is its last. */
function nthWeekday(month: number, weekday: number, n: number): Day {
  const first = inMonth(month, 1)
  const day = first + ((weekday - weekdayOf(first) + 7) % 7) + 7 * (n - 1)
  return monthOf(day) === month ? day : day - 7
}

/** The days that one round of the rule brings: a week, a month ... */
function daysOfRound({ type, rate, dayOfWeek, firstDay, dayInMonth }: Series, round: number): Day[] {
  const dayOfMonth = dayInMonth ?? dateOf(firstDay).dayOfMonth
  const weekday = weekdayOf(firstDay)
  const month = monthOf(firstDay) + round * rate * (type === 'annual' ? 12 : 1)
  switch (type) {
    case 'noRepeat':
      return round ? [] : [firstDay]
    case 'daily':
      return [firstDay + round * rate]
    case 'weekly': {
      const monday = firstDay - weekday + 1 + round * rate * 7
      const weekdays = dayOfWeek.length ? [...dayOfWeek].sort((a, b) => a - b) : [weekday]
      return weekdays.map(one => monday + one - 1).filter(day => day >= firstDay)
    }
    case 'monthCount':
      return [nthWeekday(month, weekday, Math.ceil(dayOfMonth / 7))]
    case 'monthly':
    case 'annual':
      return [inMonth(month, dayOfMonth)]
  }
}

/** In days, on average. */
export const lengthOfRound = {
  noRepeat: Infinity,
  daily: 1,
  weekly: 7,
  monthly: 30.44,
  monthCount: 30.44,
  annual: 365.25,
}

/** The first day of the series from this one on, or null when it is over. */
export function nextDay(series: Series, from: Day): Day | null {
  const passed = Math.floor((from - series.firstDay) / (lengthOfRound[series.type] * series.rate))
  // Rounds differ in length, so the search begins one early; the day is found within a few.
  const start = Math.max(0, passed - 1)
  for (let round = start; round < start + 5; round++) {
    const day = daysOfRound(series, round).find(one => one >= from)
    if (day !== undefined) return series.lastDay !== null && day > series.lastDay ? null : day
  }
  return null
}

export const hasDay = (series: Series, day: Day): boolean => nextDay(series, day) === day

/** The days of the series in a period, both ends included. */
export function daysIn(series: Series, from: Day, to: Day = Infinity, most = Infinity): Day[] {
  const days: Day[] = []
  let day = nextDay(series, from)
  while (day !== null && day <= to && days.length < most) {
    days.push(day)
    day = nextDay(series, day + 1)
  }
  return days
}

/** Whether a series that is meant for this day of the month can begin where it does. */
export const isMeant = ({ type, firstDay, dayInMonth }: Pick<Series, 'type' | 'firstDay' | 'dayInMonth'>): boolean =>
  daysOfRound({ type, rate: 1, dayOfWeek: [], firstDay, lastDay: null, dayInMonth }, 0).includes(firstDay)

/** What a `RepeatRule` says of one day of the series: the day of the month that is meant, where this one falls short. */
export function meantDay(
  { type, firstDay, dayInMonth }: Pick<Series, 'type' | 'firstDay' | 'dayInMonth'>,
  day: Day,
): number | undefined {
  const meant = dayInMonth ?? dateOf(firstDay).dayOfMonth
  const { dayOfMonth } = dateOf(day)
  const falls = type === 'monthCount' ? dayOfMonth <= 28 && meant > 28 : dayOfMonth < meant
  // A day that has stayed when the others moved has nothing to do with the end of its month.
  const isLast = isMeant({ type, firstDay: day, dayInMonth: meant })
  return falls && isLast && ['monthly', 'monthCount', 'annual'].includes(type) ? Math.min(meant, 31) : undefined
}
