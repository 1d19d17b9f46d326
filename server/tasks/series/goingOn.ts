import { isDeepStrictEqual } from 'node:util'
import { hasDay, lengthOfRound, meantDay, nextDay, type Series } from '../../../api/time/repeats.ts'
import { dateOf, weekdayOf, type Day } from '../../core/time/localTime.ts'
import { endingOn, requireEnd, ruleOn, upTo, weekdaysOf, type Rules } from './rule.ts'

/** How a series goes on after one of its days has changed. */
export interface Course {
  rules: Rules
  lastDay: Day | null
  /** The date that this day stands for now. */
  planned: Day
  /** Where another one begins with this day. Else all others keep their dates, up to the last day. */
  rhythm?: Rhythm
}

interface Rhythm {
  series: Series
  /** What stands for an earlier date has nothing to do with it. */
  from: Day
  /** By so many days the others go along, where they still come by the day, the week ... */
  shift?: number
}

/** This day, as it was: `date` is where it stood, 0 without a deadline. */
interface Changed {
  planned: Day
  date: Day
}

/** What a form says of a series is a wish only where it differs from what this day has shown. Without one nothing changes. */
export function goingOn(rules: Rules, { planned, date }: Changed, wish: Series): Course | undefined {
  const { type, lastDay } = wish
  if (!wish.firstDay && !date) return undefined
  // Where somebody has moved the day alone, the others go by the date that it stands for.
  const firstDay = wish.firstDay === date ? planned : wish.firstDay
  const staysThere = firstDay === planned
  if (type === 'noRepeat') {
    // On its date this is the last day; elsewhere it stands apart.
    const end = staysThere ? planned : planned - 1
    return { rules: upTo(rules, end), lastDay: end, planned: firstDay || planned }
  }
  const shown = ruleOn(rules, planned)
  // Elsewhere it can't show which day of the month is meant.
  const isHidden = staysThere && date !== planned
  const dayInMonth = isHidden ? meantDay(shown, planned) : wish.dayInMonth
  const series = { ...wish, firstDay, dayInMonth }
  const keepsRhythm = staysThere && isDeepStrictEqual(shownOn(planned, series), shownOn(planned, shown))
  if (keepsRhythm && lastDay === shown.lastDay) return undefined
  requireEnd(series)
  if (keepsRhythm) return { rules: endingOn(rules, lastDay), lastDay, planned }

  const from = staysThere || !date ? planned : Math.min(planned, date)
  const former = upTo(rules, Math.min(from, firstDay) - 1).filter(one => one.firstDay <= one.lastDay!)
  // Whole rounds move nothing but the day itself.
  const shift = Math.round((firstDay - planned) % (lengthOfRound[type] * series.rate))
  const rhythm = { series, from, ...(type === shown.type && { shift }) }
  return { rules: [...former, series], lastDay, planned: firstDay, rhythm }
}

/** What the form of a day shows of the rhythm. The weekday of the day itself is always among the chosen ones. */
const shownOn = (day: Day, series: Series) => ({
  type: series.type,
  rate: series.rate,
  weekdays: series.type === 'weekly' && new Set([...weekdaysOf(series), weekdayOf(day)]),
  dayInMonth: meantDay(series, day),
})

/**
 * What these dates of a series have become. Those that are missing have no place any more. Where no day is `moving` along, a
 * date stays within its week or month.
 */
export function datesAfter(dates: Set<Day>, moving: Set<Day>, { lastDay, planned, rhythm }: Course): Map<Day, Day> {
  const taken = new Set([...dates, planned])
  const now = new Map<Day, Day>()
  for (const date of dates) {
    if (date === planned || (lastDay !== null && date > lastDay)) continue
    const next = !rhythm || staysIn(rhythm, date) ? date : goingAlong(rhythm, date, moving.has(date))
    if (next === null || (next !== date && taken.has(next))) continue
    taken.add(next)
    now.set(date, next)
  }
  return now
}

function staysIn({ series, from }: Rhythm, date: Day): boolean {
  if (date < from || hasDay(series, date)) return true
  // Until this day comes, the other weekdays are as they were.
  const week = { ...series, dayOfWeek: weekdaysOf(series), firstDay: from }
  return series.type === 'weekly' && date < series.firstDay && hasDay(week, date)
}

function goingAlong({ series, shift }: Rhythm, date: Day, isMoving: boolean): Day | null {
  if (shift === undefined) return null
  // By the month, dates are a few days apart from where they would be by the day.
  const slack = isByMonths(series) ? 7 : 0
  const next = nextDay(series, date + shift - slack)
  if (next === null || next > date + shift + slack) return null
  return isMoving || periodOf(series, next) === periodOf(series, date) ? next : null
}

const isByMonths = ({ type }: Series) => type !== 'daily' && type !== 'weekly'

/** Tells weeks apart, or months where a series comes by these. */
function periodOf(series: Series, date: Day): number {
  const { year, month } = dateOf(date)
  return isByMonths(series) ? year * 12 + month : date - weekdayOf(date)
}
