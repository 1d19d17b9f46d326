import { hasDay, type Series } from '../../../api/repeats.ts'
import type { Day } from '../../core/time/localTime.ts'
import type { LaterDay } from './kind.ts'

interface Told {
  /** Whether a day says something else than the days to come. */
  isOwn: (day: LaterDay) => boolean
  /** Whether somebody is at work on it. Without this all move along with the day that has changed. */
  isBegun?: (day: LaterDay) => boolean
}

/** The dates that later days have in a series that begins anew, `shift` days from where it was. Those without one go. */
export function laterDates(later: LaterDay[], series: Series, shift: number, { isOwn, isBegun }: Told) {
  const dates = new Map<LaterDay, Day>()
  const had = new Set(later.map(({ planned }) => planned))
  const taken = new Set<Day>()
  const isFree = (date: Day) => date > series.firstDay && hasDay(series, date) && !taken.has(date)
  for (const one of later) {
    const { planned } = one
    const along = planned + shift
    const stays = isBegun?.(one)
    const wanted = isBegun ? [planned] : [along, planned]
    // What says something of its own isn't made anew for the next date.
    if (!stays && isOwn(one) && !had.has(along)) wanted.push(along)
    const date = wanted.find(isFree) ?? (stays ? planned : undefined)
    if (date === undefined) continue
    taken.add(date)
    dates.set(one, date)
  }
  return dates
}
