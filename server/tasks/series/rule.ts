import { daysIn, intendedDayOfMonth, type RepeatRule, type Series } from '../../../api/time/repeats.ts'
import { HttpError } from '../../core/httpError.ts'
import { weekdayOf, type Day } from '../../core/time/localTime.ts'
import { secondsPerDay } from '../../core/time/time.ts'

/** The repeat rules of a series, as columns of a task or appointment. */
export interface RuleColumns {
  repeatType: RepeatRule['type']
  rate: number
  /** JSON */
  dayOfWeek: string
  firstDay: Day
  lastDay: Day | null
  dayInMonth: number | null
  /** JSON: the previous rules, each with its last day. */
  formerRules: string
}

/** Repeat rules in the order of time. The end of the last one is the end of the series. */
export type Rules = Series[]

export const lastOf = (rules: Rules): Series => rules.at(-1)!

export function columnsOf(rules: Rules): RuleColumns {
  const { type, dayOfWeek, dayInMonth = null, ...rule } = lastOf(rules)
  const formerRules = JSON.stringify(rules.slice(0, -1))
  return { ...rule, repeatType: type, dayOfWeek: JSON.stringify(dayOfWeek), dayInMonth, formerRules }
}

export const rulesOf = ({ repeatType, dayOfWeek, formerRules, ...columns }: RuleColumns): Rules => {
  const { rate, firstDay, lastDay, dayInMonth } = columns
  const last = { type: repeatType, rate, dayOfWeek: JSON.parse(dayOfWeek), firstDay, lastDay, dayInMonth }
  return [...JSON.parse(formerRules), last]
}

/** Returns the dates of a series in a period, including both ends. */
export const seriesDates = (rules: Rules, from: Day, to?: Day, limit?: number): Day[] =>
  rules.flatMap(rule => daysIn(rule, from, to, limit))

/** Returns the rules, cut off after this date. */
export const cutRulesAfter = ([first, ...others]: Rules, end: Day): Rules => {
  const cut = (rule: Series): Series => ({ ...rule, lastDay: Math.min(rule.lastDay ?? end, end) })
  return [cut(first!), ...others.filter(({ firstDay }) => firstDay <= end).map(cut)]
}

/** Returns the rules with another end of the series, which may also be later. */
export const withEnd = (rules: Rules, lastDay: Day | null): Rules => {
  const longer = rules.with(-1, { ...lastOf(rules), lastDay })
  return lastDay === null ? longer : cutRulesAfter(longer, lastDay)
}

export function requireEnd({ firstDay, lastDay }: Series) {
  if (lastDay !== null && lastDay < firstDay) throw new HttpError(400, 'The last day is before the first one.')
}

/**
 * Returns the rule that applied on this date, with the end of the series. If the date is after that, the rule has no
 * end.
 */
export function ruleOn(rules: Rules, day: Day): Series {
  const { lastDay } = lastOf(rules)
  const rule = rules.find(rule => rule.lastDay !== null && day <= rule.lastDay) ?? lastOf(rules)
  return { ...rule, lastDay: lastDay !== null && day > lastDay ? null : lastDay }
}

export const weekdaysOf = ({ type, dayOfWeek, firstDay }: Series): number[] =>
  type === 'weekly' && !dayOfWeek.length ? [weekdayOf(firstDay)] : dayOfWeek

/** Returns the repeat rule of an occurrence, as the API sends it. */
export function repeatOf(occurrence: RuleColumns & { planned: Day; isAllDay?: 0 | 1 }): RepeatRule {
  if (occurrence.repeatType === 'noRepeat') return { type: 'noRepeat', rate: 1 }
  const series = ruleOn(rulesOf(occurrence), occurrence.planned)
  const { type, rate, lastDay } = series
  const meant = intendedDayOfMonth(series, occurrence.planned)
  // Noon in UTC, so that the date is the same in the time zone of the reader.
  const noonOf = (date: Day) => date * secondsPerDay + secondsPerDay / 2
  return {
    type,
    rate,
    dayOfWeek: weekdaysOf(series),
    ...(occurrence.isAllDay !== undefined && { isAllDay: !!occurrence.isAllDay }),
    ...(meant && { dayInMonth: meant }),
    ...(lastDay !== null && { end: noonOf(lastDay) }),
    planned: noonOf(occurrence.planned),
  }
}
