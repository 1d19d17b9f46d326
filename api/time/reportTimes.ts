import { dateOf, dayOf, parseDay, weekdayOf, formatDay, type Day } from './days.ts'
import { localTime, toUnixTime } from './localTime.ts'
import { nextDay, type Series } from './repeats.ts'
import type { ReportTime } from '../entries/reports.ts'

/** The parsed days of a `ReportTime`, and the time in seconds since midnight. */
interface Timetable {
  series: Series
  seconds: number
}

/** Returns the first day with this weekday in the month of `day`. */
function firstWeekday(day: Day, weekday: number): Day {
  const first = dayOf({ ...dateOf(day), dayOfMonth: 1 })
  return first + ((weekday - weekdayOf(first) + 7) % 7)
}

/** Returns the days on which a report is created. Undefined if `time` is invalid. `date` is from `reportDateTime`. */
function seriesOf(time: ReportTime, date: string): Series | undefined {
  const isOnce = time.isRepeat === 'N'
  const firstDay = parseDay(isOnce ? date : time.reportStartDate)
  if (firstDay === undefined) return undefined
  const series: Series = { type: 'noRepeat', rate: time.step || 1, dayOfWeek: [], firstDay, lastDay: null }
  if (isOnce) return series

  switch (time.repeatBasis) {
    case 'daily':
      return { ...series, type: 'daily' }
    case 'weekly':
      return weeklySeries(series, time.repeatDay)
    case 'monthly':
      return monthlySeries(series, time)
    case 'yearly':
      return yearlySeries(series, date)
    default:
      return undefined
  }
}

/** `repeatDay` is "1000100" for Monday and Friday. */
function weeklySeries(series: Series, repeatDay = ''): Series | undefined {
  const dayOfWeek: number[] = []
  for (const [index, digit] of [...repeatDay].entries()) {
    if (digit === '1') dayOfWeek.push(index + 1)
  }
  return dayOfWeek.length ? { ...series, type: 'weekly', dayOfWeek } : undefined
}

/** Repeats on a day of the month such as the 15th, or on a weekday such as the second Friday. */
function monthlySeries(series: Series, { repeatDay, repeatDate }: ReportTime): Series | undefined {
  if (!repeatDay) {
    const dayInMonth = Number(repeatDate)
    const isValid = dayInMonth >= 1 && dayInMonth <= 31
    return isValid ? { ...series, type: 'monthly', dayInMonth } : undefined
  }
  const weekday = Number(repeatDay)
  const week = Number(repeatDate)
  const isValid = weekday >= 1 && weekday <= 7 && week >= 1 && week <= 5
  if (!isValid) return undefined
  // The series has the weekday of its first day. The n-th weekday of a month is on day 7 * n at the latest.
  const firstDay = firstWeekday(series.firstDay, weekday)
  return { ...series, type: 'monthCount', firstDay, dayInMonth: 7 * week }
}

/** `date` is "0000-12-24" for 24 December. */
function yearlySeries(series: Series, date: string): Series | undefined {
  const [, month, dayOfMonth] = date.split('-').map(Number)
  // 2024 is a leap year, so that 29 February is valid.
  if (!month || !dayOfMonth || parseDay(`2024-${month}-${dayOfMonth}`) === undefined) return undefined
  const { year } = dateOf(series.firstDay)
  const firstDay = dayOf({ year, month, dayOfMonth: 1 })
  return { ...series, type: 'annual', firstDay, dayInMonth: dayOfMonth }
}

/** Parses a `ReportTime`. Returns undefined if it is invalid. */
function timetableOf(time: ReportTime): Timetable | undefined {
  // `reportDateTime` is "2026-12-24 06:30:00". Reports that repeat have zeros in the date, such as "0000-00-00".
  const [date = '', clock = ''] = time.reportDateTime.split(' ')
  const [, hours, minutes] = /^(\d\d):(\d\d)(?::\d\d)?$/.exec(clock) ?? []
  if (!hours || !minutes || Number(hours) > 23 || Number(minutes) > 59) return undefined
  const series = seriesOf(time, date)
  if (!series) return undefined
  return { series, seconds: Number(hours) * 3600 + Number(minutes) * 60 }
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
  if (day === null) return undefined
  return { day, time: toUnixTime({ day, seconds }, time.timeZone) }
}

/** Returns the first report after `now`, which is in Unix seconds. */
export function nextReportAfter(time: ReportTime, now: number): DueReport | undefined {
  const { day: today } = localTime(now, time.timeZone)
  const next = nextReport(time, today)
  const hasPassed = next && next.time <= now
  return hasPassed ? nextReport(time, next.day + 1) : next
}

/** Serializes everything that decides on which days a report is created. */
const rhythmOf = ({ repeatBasis, step, reportStartDate, repeatDay, repeatDate, reportDateTime }: ReportTime) =>
  [repeatBasis, step, reportStartDate, repeatDay, repeatDate, reportDateTime.split(' ')[0]].join()

/**
 * Sets the start date of a report that is created every second week, third month and so on: the first matching day. If
 * the rhythm hasn't changed, the start date stays the same.
 */
export function alignStartDate(time: ReportTime, now: number, previous?: ReportTime): ReportTime {
  if (time.isRepeat === 'N') return time
  if (previous && rhythmOf(time) === rhythmOf(previous)) return time
  const first = nextReportAfter({ ...time, step: 1 }, now)
  if (!first) return time
  return { ...time, reportStartDate: formatDay(first.day) }
}
