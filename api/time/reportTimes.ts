import { dateOf, dayOf, parseDay, weekdayOf, formatDay, type Day } from './days.ts'
import { localTime, toUnixTime } from './localTime.ts'
import { nextDay, type Series } from './repeats.ts'
import type { ReportTime } from '../entries/reports.ts'

/** The parsed days of a `ReportTime`, and the time in seconds since midnight. */
interface Timetable {
  series: Series
  seconds: number
}

const types = { daily: 'daily', weekly: 'weekly', monthly: 'monthly', yearly: 'annual' } as const

/** Returns the first day with this weekday in the month of `day`. */
function firstWeekday(day: Day, weekday: number): Day {
  const first = dayOf({ ...dateOf(day), dayOfMonth: 1 })
  return first + ((weekday - weekdayOf(first) + 7) % 7)
}

function seriesOf(time: ReportTime, date: string): Series | undefined {
  const { isRepeat, repeatBasis, repeatDay = '', repeatDate } = time
  const rate = time.step || 1
  const series = { rate, dayOfWeek: [], lastDay: null }
  if (isRepeat === 'N') {
    const day = parseDay(date)
    return day === undefined ? undefined : { ...series, type: 'noRepeat', firstDay: day }
  }
  const firstDay = parseDay(time.reportStartDate)
  if (firstDay === undefined || !repeatBasis) return undefined
  const type = types[repeatBasis]
  if (type === 'weekly') {
    const dayOfWeek = [...repeatDay].flatMap((sign, at) => (sign === '1' ? at + 1 : []))
    return dayOfWeek.length ? { ...series, type, firstDay, dayOfWeek } : undefined
  }
  if (type === 'monthly') {
    const dayOrWeek = Number(repeatDate)
    if (!(dayOrWeek >= 1 && dayOrWeek <= 31)) return undefined
    if (!repeatDay) return { ...series, type, firstDay, dayInMonth: dayOrWeek }
    const weekday = Number(repeatDay)
    if (!(weekday >= 1 && weekday <= 7 && dayOrWeek <= 5)) return undefined
    // The series has the weekday of its first day. The n-th weekday of a month is on day 7 * n at the latest.
    return { ...series, type: 'monthCount', firstDay: firstWeekday(firstDay, weekday), dayInMonth: 7 * dayOrWeek }
  }
  if (type === 'annual') {
    const [, month, dayOfMonth] = date.split('-').map(Number)
    // 2024 is a leap year, so that 29 February is valid.
    if (!month || !dayOfMonth || parseDay(`2024-${month}-${dayOfMonth}`) === undefined) return undefined
    const firstOfMonth = dayOf({ year: dateOf(firstDay).year, month, dayOfMonth: 1 })
    return { ...series, type, firstDay: firstOfMonth, dayInMonth: dayOfMonth }
  }
  return { ...series, type, firstDay }
}

function timetableOf(time: ReportTime): Timetable | undefined {
  const [date = '', clock = ''] = time.reportDateTime.split(' ')
  const [, hours, minutes] = /^(\d\d):(\d\d)(?::\d\d)?$/.exec(clock) ?? []
  if (!hours || !minutes || Number(hours) > 23 || Number(minutes) > 59) return undefined
  const series = seriesOf(time, date)
  return series && { series, seconds: Number(hours) * 3600 + Number(minutes) * 60 }
}

/** The date of a report, and when it is due in Unix seconds. */
export interface DueReport {
  day: Day
  time: number
}

/** Returns the first report on or after a day. Undefined if there is none, or if `time` is invalid. */
export function nextReport(time: ReportTime, from: Day): DueReport | undefined {
  const timetable = timetableOf(time)
  if (!timetable) return undefined
  const { series, seconds } = timetable
  const start = time.isRepeat === 'Y' ? parseDay(time.reportStartDate)! : from
  const day = nextDay(series, Math.max(from, start))
  return day === null ? undefined : { day, time: toUnixTime({ day, seconds }, time.timeZone) }
}

/** Returns the first report after `now`, which is in Unix seconds. */
export function nextReportAfter(time: ReportTime, now: number): DueReport | undefined {
  const next = nextReport(time, localTime(now, time.timeZone).day)
  return next && next.time <= now ? nextReport(time, next.day + 1) : next
}

const rhythmOf = ({ repeatBasis, step, reportStartDate, repeatDay, repeatDate, reportDateTime }: ReportTime) =>
  [repeatBasis, step, reportStartDate, repeatDay, repeatDate, reportDateTime.split(' ')[0]].join()

/**
 * Sets the start date of a report that is created every second week, third month and so on: the first matching day. If
 * the rhythm hasn't changed, the start date stays the same.
 */
export function alignStartDate(time: ReportTime, now: number, former?: ReportTime): ReportTime {
  if (time.isRepeat === 'N' || (former && rhythmOf(time) === rhythmOf(former))) return time
  const first = nextReportAfter({ ...time, step: 1 }, now)
  return first ? { ...time, reportStartDate: formatDay(first.day) } : time
}
