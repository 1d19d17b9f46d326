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

export function rulesOf(columns: RuleColumns): Rules {
  const lastRule: Series = {
    type: columns.repeatType,
    rate: columns.rate,
    dayOfWeek: JSON.parse(columns.dayOfWeek),
    firstDay: columns.firstDay,
    lastDay: columns.lastDay,
    dayInMonth: columns.dayInMonth,
  }
  return [...JSON.parse(columns.formerRules), lastRule]
}

/** Returns the dates of a series in a period, including both ends. */
export const seriesDates = (rules: Rules, from: Day, to?: Day, limit?: number): Day[] =>
  rules.flatMap(rule => daysIn(rule, from, to, limit))

/** Returns the rules, cut off after this date. The first one always stays, since a series needs a rule. */
export function cutRulesAfter([firstRule, ...laterRules]: Rules, end: Day): Rules {
  const remaining = [firstRule!, ...laterRules.filter(({ firstDay }) => firstDay <= end)]
  return remaining.map(rule => ({ ...rule, lastDay: Math.min(rule.lastDay ?? end, end) }))
}

/** Returns the rules with another end of the series, which may also be later. */
export function withEnd(rules: Rules, lastDay: Day | null): Rules {
  const extendedRules = rules.with(-1, { ...lastOf(rules), lastDay })
  return lastDay === null ? extendedRules : cutRulesAfter(extendedRules, lastDay)
}

export function requireEnd({ firstDay, lastDay }: Series) {
  if (lastDay !== null && lastDay < firstDay) throw new HttpError(400, 'The last day can’t be before the first one.')
}

/**
 * Returns the rule that applied on this date, with the end of the series. If the date is after that, the rule has no
 * end.
 */
export function ruleOn(rules: Rules, day: Day): Series {
  const { lastDay } = lastOf(rules)
  const rule = rules.find(rule => rule.lastDay !== null && day <= rule.lastDay) ?? lastOf(rules)
  const isAfterEnd = lastDay !== null && day > lastDay
  return { ...rule, lastDay: isAfterEnd ? null : lastDay }
}

export const weekdaysOf = ({ type, dayOfWeek, firstDay }: Series): number[] =>
  type === 'weekly' && !dayOfWeek.length ? [weekdayOf(firstDay)] : dayOfWeek

/** Returns the repeat rule of an occurrence, as the API sends it. */
export function repeatOf(occurrence: RuleColumns & { planned: Day; isAllDay?: 0 | 1 }): RepeatRule {
  if (occurrence.repeatType === 'noRepeat') return { type: 'noRepeat', rate: 1 }
  const { planned, isAllDay } = occurrence
  const series = ruleOn(rulesOf(occurrence), planned)
  return {
    type: series.type,
    rate: series.rate,
    dayOfWeek: weekdaysOf(series),
    // Only appointments can last all day.
    isAllDay: isAllDay === undefined ? undefined : isAllDay === 1,
    dayInMonth: intendedDayOfMonth(series, planned),
    end: series.lastDay === null ? undefined : noonOf(series.lastDay),
    planned: noonOf(planned),
  }
}

/** Returns noon in UTC as Unix seconds, so that the date is the same in the time zone of the reader. */
const noonOf = (date: Day): number => date * secondsPerDay + secondsPerDay / 2
