import type { Database } from '../../core/data/database.ts'
import { localTime, momentOf, type Day } from '../../core/time/localTime.ts'
import { day as secondsOfDay, unixNow } from '../../core/time/time.ts'
import type { Span } from '../figure.ts'

/** The same days in hotels whose clocks go alike, as values of a query. */
export interface HotelDays extends Span {
  /** JSON, as `clocks`. */
  quorls: string
  start: number
  end: number
  /** From when until when clocks were how far ahead of UTC. */
  clocks: string
}

const quarter = 900
const twoWeeks = 14 * secondsOfDay

/** Clocks stay as they are for some weeks, and change on a quarter of an hour. */
function clocksSince(start: number, timezone: string): (readonly [since: number, until: number, ahead: number])[] {
  const aheadAt = (time: number) => {
    const { day, seconds } = localTime(time, timezone)
    return day * secondsOfDay + seconds - time
  }
  const changes = [{ since: 0, ahead: aheadAt(start) }]
  const end = unixNow() + secondsOfDay
  for (let time = start; time < end; time += twoWeeks) {
    const ahead = aheadAt(time + twoWeeks)
    if (ahead === changes.at(-1)!.ahead) continue
    let [before, after] = [time, time + twoWeeks]
    while (after - before > quarter) {
      const middle = before + Math.floor((after - before) / 2 / quarter) * quarter
      if (aheadAt(middle) === ahead) after = middle
      else before = middle
    }
    changes.push({ since: after, ahead })
  }
  const untilWhen = (at: number) => changes[at + 1]?.since ?? Number.MAX_SAFE_INTEGER
  // Each entry looks through them until it finds its own, and most are not old.
  return changes.map(({ since, ahead }, at) => [since, untilWhen(at), ahead] as const).toReversed()
}

/** Nobody worked with this system before. */
const firstOfAll: Day = 10_957
const daysOfYear = 366

/** Days are each hotel's own, and what is still to come doesn't count yet. */
export function hotelDays(db: Database, quorlIDs: number[], span: Span): HotelDays[] {
  const quorls = db.all<{ ID: number; timezone: string }>(
    'SELECT ID, timezone FROM quorls WHERE ID IN (SELECT value FROM json_each(?))',
    JSON.stringify(quorlIDs),
  )
  return [...Map.groupBy(quorls, quorl => quorl.timezone)].map(([timezone, alike]) => {
    const first = Math.max(span.first, firstOfAll)
    const last = Math.min(span.last, localTime(unixNow(), timezone).day)
    const start = momentOf({ day: first, seconds: 0 }, timezone)
    return {
      quorls: JSON.stringify(alike.map(({ ID }) => ID)),
      first,
      last,
      start,
      end: momentOf({ day: last + 1, seconds: 0 }, timezone),
      // What was done in these days may have come up long before.
      clocks: JSON.stringify(clocksSince(start - daysOfYear * secondsOfDay, timezone)),
    }
  })
}

/** To begin a query with that speaks of days or hours. */
export const withClocks = `WITH clocks(since, until, ahead) AS MATERIALIZED (
  SELECT value ->> 0, value ->> 1, value ->> 2 FROM json_each($clocks))`

/** SQL for what the hotel's clocks show at a moment, as if it were UTC. */
export const clockAt = (time: string) =>
  `(${time} + (SELECT ahead FROM clocks WHERE ${time} >= since AND ${time} < until))`

/** SQL for the moment at which a day begins there. */
export const morningOf = (day: string) =>
  `(SELECT min(max(since, ${day} * 86400 - ahead)) FROM clocks WHERE ${day} * 86400 < until + ahead)`
