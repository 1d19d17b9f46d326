import { isDeepStrictEqual } from 'node:util'
import { hasDay, averageIntervalDays, intendedDayOfMonth, nextDay, type Series } from '../../../api/time/repeats.ts'
import { dateOf, weekdayOf, type Day } from '../../core/time/localTime.ts'
import { withEnd, requireEnd, ruleOn, cutRulesAfter, weekdaysOf, type Rules } from './rule.ts'

/*
 * What it means for a series if a user edits one occurrence and all later ones.
 *
 * The form always sends a repeat rule, even if the user only corrects the title. So the rule and the date are compared
 * with those that the form has shown. For example, in a weekly series, a user edits the occurrence on Monday the 11th:
 *
 * | The user                              | The series                                                         |
 * | ------------------------------------- | ------------------------------------------------------------------ |
 * | changes neither the rule nor the date | stays as it is                                                     |
 * | changes only the end                  | has the same rule with another end                                 |
 * | selects every second week             | has a new rule from the 11th on                                    |
 * | moves it to Tuesday the 12th          | has a new rule from the 12th on; later ones move by one day, too   |
 * | moves it by two weeks to the 25th     | keeps its other dates; the occurrence replaces the one on the 25th |
 * | switches repeating off                | ends with the 11th                                                 |
 * | removes the deadline                  | ends before the 11th                                               |
 *
 * `planned` is the date of an occurrence in its series, `date` its actual date. They differ if it was moved alone.
 * Unless the user moves it again, the series is then based on `planned`: otherwise all later ones would move, too.
 */

/** How a series continues after an edit of one of its occurrences. */
export interface Continuation {
  rules: Rules
  /** The new date of the edited occurrence in its series. */
  planned: Day
  /**
   * Returns the new date for a later one, or null if there is none. A date that isn't `movable` (its occurrence was
   * deleted, completed or started) only gets one in the same week or month.
   */
  newDateOf(date: Day, isMovable: boolean): Day | null
}

/** The date of an occurrence in its series, and its actual date; 0 without a deadline. */
interface OccurrenceDates {
  planned: Day
  date: Day
}

/** Keeps all dates up to the end of a series. */
const datesUntil = (end: Day | null) => (date: Day) => (end === null || date <= end ? date : null)

/**
 * Returns how the series continues, or undefined if neither its rule nor its end changes. `edited` has the dates of the
 * occurrence before the edit.
 */
export function continueSeries(rules: Rules, edited: OccurrenceDates, requested: Series): Continuation | undefined {
  const { planned, date } = edited
  // There is still no deadline.
  if (!requested.firstDay && !date) return undefined

  // If the occurrence had been moved alone before, the rule is based on its date in the series.
  const firstDay = requested.firstDay === date ? planned : requested.firstDay
  const isOnSeriesDate = firstDay === planned
  if (requested.type === 'noRepeat') {
    // If the occurrence is on its date in the series, the series ends with it, otherwise before it.
    const end = isOnSeriesDate ? planned : planned - 1
    return { rules: cutRulesAfter(rules, end), planned: firstDay || planned, newDateOf: datesUntil(end) }
  }

  const currentRule = ruleOn(rules, planned)
  let { dayInMonth } = requested
  // A moved occurrence can't show on which day of the month the series repeats, so keep that day.
  if (isOnSeriesDate && date !== planned) dayInMonth = intendedDayOfMonth(currentRule, planned)
  const newRule = { ...requested, firstDay, dayInMonth }
  const keepsRhythm =
    isOnSeriesDate && isDeepStrictEqual(rhythmShownOn(planned, newRule), rhythmShownOn(planned, currentRule))
  if (keepsRhythm && newRule.lastDay === currentRule.lastDay) return undefined
  requireEnd(newRule)
  if (!keepsRhythm) return changeRule(rules, currentRule, newRule, edited)
  return { rules: withEnd(rules, newRule.lastDay), planned, newDateOf: datesUntil(newRule.lastDay) }
}

/** Returns how a series continues with a new rule. `currentRule` is the one that applied to the edited occurrence. */
function changeRule(rules: Rules, currentRule: Series, newRule: Series, { planned, date }: OccurrenceDates) {
  const { type, rate, firstDay, lastDay } = newRule
  const isMoved = firstDay !== planned
  const changesFrom = isMoved && date ? Math.min(planned, date) : planned
  const previousRules = cutRulesAfter(rules, Math.min(changesFrom, firstDay) - 1).filter(
    rule => rule.firstDay <= rule.lastDay!,
  )
  // A move by whole periods, such as two weeks in a weekly series, doesn't shift the later occurrences.
  const shift = Math.round((firstDay - planned) % (averageIntervalDays[type] * rate))

  function newDateOf(date: Day, isMovable: boolean): Day | null {
    if (lastDay !== null && date > lastDay) return null
    if (keepsDate(newRule, changesFrom, date)) return date
    // For example, the dates of a weekly series don't correspond to those of a monthly one.
    if (type !== currentRule.type) return null
    return shiftedDate(newRule, date, shift, isMovable)
  }
  return { rules: [...previousRules, newRule], planned: firstDay, newDateOf }
}

/**
 * Returns the rhythm as the form shows it for the occurrence on this date of the series. It always includes its
 * weekday.
 */
const rhythmShownOn = (day: Day, series: Series) => ({
  type: series.type,
  rate: series.rate,
  weekdays: series.type === 'weekly' && new Set([...weekdaysOf(series), weekdayOf(day)]),
  dayInMonth: intendedDayOfMonth(series, day),
})

/** Maps the later dates of a series to the new ones. Dates without a new one are missing in the result. */
export function mapDates(dates: Set<Day>, movable: Set<Day>, { planned, newDateOf }: Continuation): Map<Day, Day> {
  const takenDates = new Set([...dates, planned])
  const newDates = new Map<Day, Day>()
  for (const date of dates) {
    // The edited occurrence is on this date now.
    if (date === planned) continue
    const newDate = newDateOf(date, movable.has(date))
    if (newDate === null) continue
    if (newDate !== date && takenDates.has(newDate)) continue
    takenDates.add(newDate)
    newDates.set(date, newDate)
  }
  return newDates
}

/** Whether a date of the series stays the same with the new rule, which applies from the day `changesFrom` on. */
function keepsDate(newRule: Series, changesFrom: Day, date: Day): boolean {
  if (date < changesFrom || hasDay(newRule, date)) return true
  // Between the old and the new date of the edited occurrence, the selected weekdays stay as they are.
  if (newRule.type !== 'weekly' || date >= newRule.firstDay) return false
  return hasDay({ ...newRule, dayOfWeek: weekdaysOf(newRule), firstDay: changesFrom }, date)
}

/** Returns the date of the series that is about `shift` days after `date`, or null if there is none. */
function shiftedDate(series: Series, date: Day, shift: number, isMovable: boolean): Day | null {
  // Months differ in length, so the new date may be a few days off.
  const tolerance = isByMonths(series) ? 7 : 0
  const target = date + shift
  const newDate = nextDay(series, target - tolerance)
  if (newDate === null || newDate > target + tolerance) return null
  if (isMovable || periodOf(series, newDate) === periodOf(series, date)) return newDate
  return null
}

const isByMonths = ({ type }: Series) => type !== 'daily' && type !== 'weekly'

/** Returns a number that identifies the week of a date, or its month if the series repeats by months. */
function periodOf(series: Series, date: Day): number {
  const { year, month } = dateOf(date)
  return isByMonths(series) ? year * 12 + month : date - weekdayOf(date)
}
