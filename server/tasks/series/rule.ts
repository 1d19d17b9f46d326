import { meantDay, type RepeatRule, type Series } from '../../../api/repeats.ts'
import { weekdayOf, type Day } from '../../core/time/localTime.ts'
import { day as secondsOfDay } from '../../core/time/time.ts'

/** A rule in the columns of an entry. */
export interface RuleColumns {
  repeatType: RepeatRule['type']
  rate: number
  /** JSON */
  dayOfWeek: string
  firstDay: Day
  lastDay: Day | null
  dayInMonth: number | null
}

export const columnsOf = ({ type, dayOfWeek, dayInMonth = null, ...rule }: Series): RuleColumns => ({
  ...rule,
  repeatType: type,
  dayOfWeek: JSON.stringify(dayOfWeek),
  dayInMonth,
})

export const ruleOf = ({ repeatType, rate, dayOfWeek, firstDay, lastDay, dayInMonth }: RuleColumns): Series => ({
  type: repeatType,
  rate,
  dayOfWeek: JSON.parse(dayOfWeek),
  firstDay,
  lastDay,
  dayInMonth,
})

/**
 * The rule by which a series goes on after this day, as a form wishes it. Where somebody has moved the day alone to the
 * `date` on which it is, and it stays there, the others go by the one that it stands for.
 */
export function goingOn(day: RuleColumns & { planned: Day }, date: Day, wish: Series): Series {
  if (date !== wish.firstDay || date === day.planned) return wish
  const former = ruleOf(day)
  const meant = wish.type === former.type ? meantDay(former, day.planned) : undefined
  return { ...wish, firstDay: day.planned, dayInMonth: meant ?? null }
}

/** The rule as it travels with one of its days. */
export function repeatOf(day: RuleColumns & { planned: Day; isAllDay?: 0 | 1 }): RepeatRule {
  if (day.repeatType === 'noRepeat') return { type: 'noRepeat', rate: 1 }
  const series = ruleOf(day)
  const { type, rate, dayOfWeek, lastDay } = series
  const meant = meantDay(series, day.planned)
  // Noon in UTC is this day of the calendar, wherever the reader is.
  const noonOf = (date: Day) => date * secondsOfDay + secondsOfDay / 2
  return {
    type,
    rate,
    dayOfWeek: type === 'weekly' && !dayOfWeek.length ? [weekdayOf(series.firstDay)] : dayOfWeek,
    ...(day.isAllDay !== undefined && { isAllDay: !!day.isAllDay }),
    ...(meant && { dayInMonth: meant }),
    ...(lastDay !== null && { end: noonOf(lastDay) }),
    planned: noonOf(day.planned),
  }
}
