import { isDeepStrictEqual } from 'node:util'
import { hasDay, lengthOfRound, meantDay, nextDay, type Series } from '../../../api/repeats.ts'
import { weekdayOf, type Day } from '../../core/time/localTime.ts'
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
  const { type, firstDay, lastDay } = wish
  if (!firstDay && !date) return undefined
  const staysThere = firstDay === date || firstDay === planned
  if (type === 'noRepeat') {
    // On its date this is the last day; elsewhere it stands apart.
    const end = staysThere ? planned : planned - 1
    return { rules: upTo(rules, end), lastDay: end, planned: staysThere ? planned : firstDay || planned }
  }
  const shown = ruleOn(rules, planned)
  const isAlike = type === shown.type
  // Where somebody has moved the day alone, the others go by the date that it stands for.
  const dayInMonth = isAlike ? meantDay(shown, planned) : undefined
  const series = staysThere && date !== planned ? { ...wish, firstDay: planned, dayInMonth } : wish
  const keepsRhythm = staysThere && isDeepStrictEqual(shownOn(planned, series), shownOn(planned, shown))
  if (keepsRhythm && lastDay === shown.lastDay) return undefined
  requireEnd(series)
  if (keepsRhythm) return { rules: endingOn(rules, lastDay), lastDay, planned }

  const from = staysThere ? planned : Math.min(planned, date || planned)
  const former = upTo(rules, Math.min(from, series.firstDay) - 1)
  // Whole rounds move nothing but the day itself.
  const shift = Math.round((series.firstDay - planned) % (lengthOfRound[type] * series.rate))
  return {
    rules: [...former.filter(one => one.firstDay <= one.lastDay!), series],
    lastDay,
    planned: series.firstDay,
    rhythm: { series, from, ...(isAlike && { shift }) },
  }
}

/** What the form of a day shows of the rhythm. The weekday of the day itself is always among the chosen ones. */
const shownOn = (day: Day, series: Series) => ({
  type: series.type,
  rate: series.rate,
  weekdays: series.type === 'weekly' && new Set([...weekdaysOf(series), weekdayOf(day)]),
  dayInMonth: meantDay(series, day),
})

/** What these dates of a series have become. Those that are missing have no place any more. */
export function datesAfter(dates: Set<Day>, { lastDay, planned, rhythm }: Course): Map<Day, Day> {
  const taken = new Set([...dates, planned])
  const now = new Map<Day, Day>()
  for (const date of dates) {
    if (date === planned || (lastDay !== null && date > lastDay)) continue
    if (!rhythm || staysIn(rhythm, date)) {
      now.set(date, date)
      continue
    }
    const next = goingAlong(rhythm, date)
    if (next === null || taken.has(next)) continue
    taken.add(next)
    now.set(date, next)
  }
  return now
}

function staysIn({ series, from }: Rhythm, date: Day): boolean {
  // Until this day comes, the other weekdays are as they were.
  const isBefore = series.type === 'weekly' && date < series.firstDay
  return date < from || hasDay(isBefore ? { ...series, dayOfWeek: weekdaysOf(series), firstDay: from } : series, date)
}

function goingAlong({ series, shift }: Rhythm, date: Day): Day | null {
  if (shift === undefined) return null
  // By the month, dates are a few days apart from where they would be by the day.
  const slack = series.type === 'daily' || series.type === 'weekly' ? 0 : 7
  const next = nextDay(series, date + shift - slack)
  return next !== null && next <= date + shift + slack ? next : null
}
