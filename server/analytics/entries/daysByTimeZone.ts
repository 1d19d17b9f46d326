import type { Database } from '../../core/data/database.ts'
import { localTime, toUnixTime, type Day } from '../../core/time/localTime.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import type { DayRange } from '../metric.ts'

// Metrics count by the day of each hotel: 23:30 UTC on 1 July is 01:30 on 2 July in Berlin. SQLite knows no time zones,
// so each query gets a table of UTC offsets, named `clocks`, and converts times with it. For Berlin in December 2026:
//
//     since             until             ahead (seconds)
//     25 Oct 01:00 UTC  (no end)          3600
//     29 Mar 01:00 UTC  25 Oct 01:00 UTC  7200
//     1970              29 Mar 01:00 UTC  3600
//
// - `queryEntries()` in queryEntries.ts runs a query once for each time zone. Its parameters are the values that
//   `daysByTimeZone()` returns: `$first` and `$last` are days, `$start` and `$end` the same period in Unix seconds.
// - `localTimeSql(time)` is the local time. Divided by 86400 it is the day, and the remainder is the time of day.
// - `dayStartSql(day)` is the reverse: the Unix time when a day begins.
// - The offsets are exact from a year before the period. Earlier times may be off by an hour.

/** Parameters of a query: the requested days, and the hotels that are in the same time zone. */
export interface TimeZoneDays extends DayRange {
  /** IDs of the hotels, as a JSON array. */
  quorls: string
  /** Unix seconds: when the first day begins, and when the last one ends. */
  start: number
  end: number
  /** The table of UTC offsets, as a JSON array of [since, until, ahead]. */
  clocks: string
}

const quarterHour = 900
const stepSeconds = 14 * secondsPerDay

/**
 * Returns the UTC offsets since `start`. It compares the offset every two weeks. If that has changed, a binary search
 * finds the quarter of an hour when it happened.
 */
function utcOffsetsSince(start: number, timezone: string): (readonly [since: number, until: number, ahead: number])[] {
  const offsetAt = (time: number) => {
    const { day, seconds } = localTime(time, timezone)
    return day * secondsPerDay + seconds - time
  }
  const changes = [{ since: 0, ahead: offsetAt(start) }]
  const end = unixNow() + secondsPerDay
  for (let time = start; time < end; time += stepSeconds) {
    const ahead = offsetAt(time + stepSeconds)
    if (ahead === changes.at(-1)!.ahead) continue
    // The offset has changed between these two times.
    let before = time
    let after = time + stepSeconds
    while (after - before > quarterHour) {
      const middle = before + Math.floor((after - before) / 2 / quarterHour) * quarterHour
      if (offsetAt(middle) === ahead) after = middle
      else before = middle
    }
    changes.push({ since: after, ahead })
  }

  const offsets = changes.map(({ since, ahead }, index) => {
    const until = changes[index + 1]?.since ?? Number.MAX_SAFE_INTEGER
    return [since, until, ahead] as const
  })
  // Sort the offsets from latest to earliest: a query uses the first one that fits, and most entries are recent.
  return offsets.toReversed()
}

/** 1 January 2000, which is before any entry. */
const earliestDay: Day = 10_957
const daysOfYear = 366

/** Groups hotels by time zone, and returns the period in each time zone. Future days are left out. */
export function daysByTimeZone(db: Database, quorlIDs: number[], span: DayRange): TimeZoneDays[] {
  const quorls = db.all<{ ID: number; timezone: string }>(
    'SELECT ID, timezone FROM quorls WHERE ID IN (SELECT value FROM json_each(?))',
    JSON.stringify(quorlIDs),
  )
  const quorlsByTimezone = Map.groupBy(quorls, quorl => quorl.timezone)
  return [...quorlsByTimezone].map(([timezone, hotels]) => {
    const first = Math.max(span.first, earliestDay)
    const last = Math.min(span.last, localTime(unixNow(), timezone).day)
    const start = toUnixTime({ day: first, seconds: 0 }, timezone)
    return {
      quorls: JSON.stringify(hotels.map(({ ID }) => ID)),
      first,
      last,
      start,
      end: toUnixTime({ day: last + 1, seconds: 0 }, timezone),
      // Begin a year earlier, since entries that were done in these days may have been created long before.
      clocks: JSON.stringify(utcOffsetsSince(start - daysOfYear * secondsPerDay, timezone)),
    }
  })
}

/** Queries that use `localTimeSql` or `dayStartSql` must begin with this. */
export const withClocksSql = `WITH clocks(since, until, ahead) AS MATERIALIZED (
  SELECT value ->> 0, value ->> 1, value ->> 2 FROM json_each($clocks))`

/** SQL for the local time of the hotel, in seconds as if it were UTC. */
export const localTimeSql = (time: string) =>
  `(${time} + (SELECT ahead FROM clocks WHERE ${time} >= since AND ${time} < until))`

/**
 * SQL for the Unix time when a day begins in the hotel. If clocks are changed at midnight, so that 00:00 is skipped or
 * occurs twice, this is the first moment of the day.
 */
export const dayStartSql = (day: string) =>
  `(SELECT min(max(since, ${day} * 86400 - ahead)) FROM clocks WHERE ${day} * 86400 < until + ahead)`
