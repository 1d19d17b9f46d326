import { daysIn, meantDay, type RepeatRule, type Series } from '../../../api/time/repeats.ts'
import { Refusal } from '../../core/refusal.ts'
import { weekdayOf, type Day } from '../../core/time/localTime.ts'
import { day as secondsOfDay } from '../../core/time/time.ts'

/** The rules of a series in the columns of an entry. */
export interface RuleColumns {
  repeatType: RepeatRule['type']
  rate: number
  /** JSON */
  dayOfWeek: string
  firstDay: Day
  lastDay: Day | null
  dayInMonth: number | null
  /** JSON: those that it had before, each up to its own last day. */
  formerRules: string
}

/** One after the other. The last one's end is that of the series. */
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

/** The days that a series has in a period, both ends included. */
export const daysOf = (rules: Rules, from: Day, to?: Day, most?: number): Day[] =>
  rules.flatMap(rule => daysIn(rule, from, to, most))

/** The same rules, but no further than this day. */
export const upTo = ([first, ...others]: Rules, end: Day): Rules => {
  const cut = (rule: Series): Series => ({ ...rule, lastDay: Math.min(rule.lastDay ?? end, end) })
  return [cut(first!), ...others.filter(({ firstDay }) => firstDay <= end).map(cut)]
}

/** The same rules, with another end: the last of them may go on for longer. */
export const endingOn = (rules: Rules, lastDay: Day | null): Rules => {
  const longer = rules.with(-1, { ...lastOf(rules), lastDay })
  return lastDay === null ? longer : upTo(longer, lastDay)
}

export function requireEnd({ firstDay, lastDay }: Series) {
  if (lastDay !== null && lastDay < firstDay) throw new Refusal(400, 'The last day is before the first one.')
}

/** The rule by which a series has this day, with the end of the series. What has outlived that has none. */
export function ruleOn(rules: Rules, day: Day): Series {
  const { lastDay } = lastOf(rules)
  const rule = rules.find(one => one.lastDay !== null && day <= one.lastDay) ?? lastOf(rules)
  return { ...rule, lastDay: lastDay !== null && day > lastDay ? null : lastDay }
}

export const weekdaysOf = ({ type, dayOfWeek, firstDay }: Series): number[] =>
  type === 'weekly' && !dayOfWeek.length ? [weekdayOf(firstDay)] : dayOfWeek

/** The rule as it travels with one of its days. */
export function repeatOf(day: RuleColumns & { planned: Day; isAllDay?: 0 | 1 }): RepeatRule {
  if (day.repeatType === 'noRepeat') return { type: 'noRepeat', rate: 1 }
  const series = ruleOn(rulesOf(day), day.planned)
  const { type, rate, lastDay } = series
  const meant = meantDay(series, day.planned)
  // Noon in UTC is this day of the calendar, wherever the reader is.
  const noonOf = (date: Day) => date * secondsOfDay + secondsOfDay / 2
  return {
    type,
    rate,
    dayOfWeek: weekdaysOf(series),
    ...(day.isAllDay !== undefined && { isAllDay: !!day.isAllDay }),
    ...(meant && { dayInMonth: meant }),
    ...(lastDay !== null && { end: noonOf(lastDay) }),
    planned: noonOf(day.planned),
  }
}
