import { dateOf, dayOf, readDay, weekdayOf, writeDay, type Day } from './days.ts'
import { localTime, momentOf } from './localTime.ts'
import { nextDay, type Series } from './repeats.ts'
import type { ReportTime } from '../entries/reports.ts'

/** The days of a timetable, and the second of the day. Nothing when it isn't one. */
interface Timetable {
  series: Series
  seconds: number
}

const types = { daily: 'daily', weekly: 'weekly', monthly: 'monthly', yearly: 'annual' } as const

/** The first such weekday of the month in which this day lies. */
function firstWeekday(day: Day, weekday: number): Day {
  const first = dayOf({ ...dateOf(day), dayOfMonth: 1 })
  return first + ((weekday - weekdayOf(first) + 7) % 7)
}

function seriesOf(time: ReportTime, date: string): Series | undefined {
  const { isRepeat, repeatBasis, repeatDay = '', repeatDate } = time
  const rate = time.step || 1
  const series = { rate, dayOfWeek: [], lastDay: null }
  if (isRepeat === 'N') {
    const day = readDay(date)
    return day === undefined ? undefined : { ...series, type: 'noRepeat', firstDay: day }
  }
  const firstDay = readDay(time.reportStartDate)
  if (firstDay === undefined || !repeatBasis) return undefined
  const type = types[repeatBasis]
  if (type === 'weekly') {
    const dayOfWeek = [...repeatDay].flatMap((sign, at) => (sign === '1' ? at + 1 : []))
    return dayOfWeek.length ? { ...series, type, firstDay, dayOfWeek } : undefined
  }
  if (type === 'monthly') {
    const which = Number(repeatDate)
    if (!(which >= 1 && which <= 31)) return undefined
    if (!repeatDay) return { ...series, type, firstDay, dayInMonth: which }
    const weekday = Number(repeatDay)
    if (!(weekday >= 1 && weekday <= 7 && which <= 5)) return undefined
    return { ...series, type: 'monthCount', firstDay: firstWeekday(firstDay, weekday), dayInMonth: 7 * which }
  }
  if (type === 'annual') {
    const [, month, dayOfMonth] = date.split('-').map(Number)
    // A leap year has all days that there are.
    if (!month || !dayOfMonth || readDay(`2024-${month}-${dayOfMonth}`) === undefined) return undefined
    const begin = dayOf({ year: dateOf(firstDay).year, month, dayOfMonth: 1 })
    return { ...series, type, firstDay: begin, dayInMonth: dayOfMonth }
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

/** The day for which a report is made, and the moment at which it is due. */
export interface DueReport {
  day: Day
  time: number
}

/** The next report from this day on. */
export function nextReport(time: ReportTime, from: Day): DueReport | undefined {
  const timetable = timetableOf(time)
  if (!timetable) return undefined
  const { series, seconds } = timetable
  const start = time.isRepeat === 'Y' ? readDay(time.reportStartDate)! : from
  const day = nextDay(series, Math.max(from, start))
  return day === null ? undefined : { day, time: momentOf({ day, seconds }, time.timeZone) }
}

/** The first report after this moment, in unix seconds. */
export function comingReport(time: ReportTime, now: number): DueReport | undefined {
  const next = nextReport(time, localTime(now, time.timeZone).day)
  return next && next.time <= now ? nextReport(time, next.day + 1) : next
}

const rhythmOf = ({ repeatBasis, step, reportStartDate, repeatDay, repeatDate, reportDateTime }: ReportTime) =>
  [repeatBasis, step, reportStartDate, repeatDay, repeatDate, reportDateTime.split(' ')[0]].join()

/** Every second week or third month counts from the first day that fits, unless the schedule had this rhythm already. */
export function fromFirstDay(time: ReportTime, now: number, former?: ReportTime): ReportTime {
  if (time.isRepeat === 'N' || (former && rhythmOf(time) === rhythmOf(former))) return time
  const first = comingReport({ ...time, step: 1 }, now)
  return first ? { ...time, reportStartDate: writeDay(first.day) } : time
}
