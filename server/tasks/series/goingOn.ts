import { isDeepStrictEqual } from 'node:util'
import { hasDay, lengthOfRound, meantDay, nextDay, type Series } from '../../../api/repeats.ts'
import { weekdayOf, type Day } from '../../core/time/localTime.ts'
import { lastOf, requireEnd, ruleOn, upTo, weekdaysOf, type Rules } from './rule.ts'

/** How a series goes on after one of its days has changed. */
export interface Course {
  rules: Rules
  /** The date that this day stands for now. */
  planned: Day
  /** The same of a later one, by the date that it stood for. Without one it has no place any more. */
  dateFor: (planned: Day) => Day | undefined
}

/** This day, as it was: `date` is where it stood, 0 without a deadline. */
interface Changed {
  planned: Day
  date: Day
}

/**
 * What a form says of rhythm, date and end is a wish only where it differs from what this day has shown: all else goes on as
 * it was. `had` are the dates that its days stand for.
 */
export function goingOn(rules: Rules, { planned, date }: Changed, wish: Series, had: Set<Day>): Course {
  const shown = ruleOn(rules, planned)
  const { firstDay, lastDay } = wish
  const staysThere = firstDay === date || firstDay === planned
  if (!firstDay && !date) return { rules, planned, dateFor: day => day }
  if (wish.type === 'noRepeat') {
    // On its date this is the last day; elsewhere it stands apart.
    const end = staysThere ? planned : planned - 1
    return { rules: upTo(rules, end), planned: staysThere ? planned : firstDay || planned, dateFor: () => undefined }
  }
  // Where somebody has moved the day alone, the others go by the date that it stands for.
  const isAlike = wish.type === shown.type
  const dayInMonth = isAlike ? meantDay(shown, planned) : undefined
  const series = staysThere && date !== planned ? { ...wish, firstDay: planned, dayInMonth } : wish
  const keepsRhythm =
    staysThere &&
    isAlike &&
    wish.rate === shown.rate &&
    hasSameWeekdays(series, shown) &&
    meantDay(series, planned) === dayInMonth
  if (keepsRhythm && lastDay === shown.lastDay) return { rules, planned, dateFor: day => day }
  requireEnd(series)
  if (!keepsRhythm) return beginningAnew(rules, planned, series, had)
  const longer = rules.with(-1, { ...lastOf(rules), lastDay })
  return {
    rules: lastDay === null ? longer : upTo(longer, lastDay),
    planned,
    dateFor: day => (lastDay === null || day <= lastDay ? day : undefined),
  }
}

/** In a form that of the day itself is always among the chosen ones. */
function hasSameWeekdays(series: Series, shown: Series): boolean {
  const [now, before] = [series, shown].map(one => new Set([...weekdaysOf(one), weekdayOf(series.firstDay)]))
  return series.type !== 'weekly' || isDeepStrictEqual(now, before)
}

function beginningAnew(rules: Rules, planned: Day, series: Series, had: Set<Day>): Course {
  const { firstDay, type } = series
  // Whole rounds move nothing but the day itself.
  const shift = Math.round((firstDay - planned) % (lengthOfRound[type] * series.rate))
  const end = Math.min(planned, firstDay) - 1
  const former = upTo(rules, end).filter(rule => rule.firstDay <= end)
  // Its other weekdays have nothing to do with the one that moves.
  const week = { ...series, dayOfWeek: weekdaysOf(series), firstDay: planned }
  const has = (day: Day) =>
    day !== firstDay && (hasDay(series, day) || (type === 'weekly' && day < firstDay && hasDay(week, day)))
  // By the month, dates are a few days apart from where they would be by the day.
  const slack = type === 'daily' || type === 'weekly' ? 0 : 7
  const taken = new Set(had)
  return {
    rules: [...former, series],
    planned: firstDay,
    dateFor(day) {
      if (has(day)) return day
      if (type !== ruleOn(rules, planned).type) return undefined
      const along = nextDay(series, day + shift - slack)
      if (along === null || along > day + shift + slack || along === firstDay || taken.has(along)) return undefined
      taken.add(along)
      return along
    },
  }
}
