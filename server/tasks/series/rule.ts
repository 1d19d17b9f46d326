import { meantDay, type RepeatRule, type Series } from '../../../api/repeats.ts'
import type { Day } from '../../core/time/localTime.ts'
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

/** The rule as it travels with one of its days. */
export function repeatOf(day: RuleColumns & { planned: Day; isAllDay?: 0 | 1 }): RepeatRule {
  if (day.repeatType === 'noRepeat') return { type: 'noRepeat', rate: 1 }
  const series = ruleOf(day)
  const { type, rate, dayOfWeek, lastDay } = series
  const meant = meantDay(series, day.planned)
  return {
    type,
    rate,
    dayOfWeek,
    ...(day.isAllDay !== undefined && { isAllDay: !!day.isAllDay }),
    ...(meant && { dayInMonth: meant }),
    // Noon in UTC is this day of the calendar, wherever the reader is.
    ...(lastDay !== null && { end: lastDay * secondsOfDay + secondsOfDay / 2 }),
  }
}
