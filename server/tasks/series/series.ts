import type { Database } from '../../core/data/database.ts'
import { localTime, toUnixTime, type Day } from '../../core/time/localTime.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { dayIDOf } from './dayIDs.ts'
import { laterThan, type Occurrence, type StoredSeries } from './planSeries.ts'
import { rulesOf, seriesDates } from './rule.ts'
import type { OccurrenceWithRule, SeriesEntry, SeriesTables } from './seriesKind.ts'

export const repeats = ({ repeatType, isTemplate }: Pick<OccurrenceWithRule, 'repeatType' | 'isTemplate'>) =>
  repeatType !== 'noRepeat' && !isTemplate

/** Whether the series has later occurrences. */
export const hasLaterOccurrences = (occurrence: OccurrenceWithRule) =>
  repeats(occurrence) && seriesDates(rulesOf(occurrence), occurrence.planned + 1, Infinity, 1).length > 0

export const today = (): Day => Math.floor(unixNow() / secondsPerDay)

/** Returns when an occurrence is due or begins, in Unix seconds. 0 without a deadline. */
export const momentOf = (kind: SeriesTables, occurrence: OccurrenceWithRule): number => occurrence[kind.moment] ?? 0

/** Returns the date of a moment. 0 without a deadline. */
export const dateOfMoment = (moment: number, timezone: string): Day => moment && localTime(moment, timezone).day

export const readEntry = <Times>(db: Database, kind: SeriesTables, taskID: number) =>
  db.get<SeriesEntry<Times>>(
    `SELECT ${kind.versions}.*, ${kind.entries}.*, timezone
     FROM ${kind.entries} JOIN ${kind.versions} ON ${kind.versions}.ID = versionID JOIN quorls ON quorls.ID = quorlID
     WHERE ${kind.entries}.ID = ?`,
    taskID,
  )!

/** Returns a series with its occurrences since this date. */
export function readSeries<Times>(
  db: Database,
  kind: SeriesTables,
  taskID: number,
  since: Day = 0,
): SeriesEntry<Times> & StoredSeries {
  const entry = readEntry<Times>(db, kind, taskID)
  const rows = db.all<Omit<Occurrence, 'date'>>(
    `SELECT eventID, versionID, dayID, planned, ${kind.moment} AS moment, ${kind.isOpen} AS isOpen, ${kind.isFixed} AS isFixed
     FROM ${kind.days} WHERE taskID = ? AND (dayID >= ? OR planned >= ? OR ${kind.moment} >= ?) ORDER BY ${kind.moment}`,
    taskID,
    dayIDOf(since),
    since,
    toUnixTime({ day: since, seconds: 0 }, entry.timezone),
  )
  const occurrences = rows.map(row => ({ ...row, date: dateOfMoment(row.moment, entry.timezone) }))
  const { horizon, maxPastDays } = kind
  return { ...entry, rules: rulesOf(entry), occurrences, today: today(), horizon, maxPastDays }
}

/** Returns the later occurrences that change with this one. `since` limits how many are loaded. */
export function laterOccurrences(
  db: Database,
  kind: SeriesTables,
  occurrence: OccurrenceWithRule,
  since?: Day,
): Occurrence[] {
  const series = readSeries(db, kind, occurrence.taskID, since)
  return laterThan({ ...occurrence, moment: momentOf(kind, occurrence) }, series.occurrences)
}

/**
 * Returns the `eventID` of the next occurrence that changes with this one. Notifications refer to it if the edited one
 * has ended.
 */
export function findNextOccurrence(
  db: Database,
  kind: SeriesTables,
  occurrence: OccurrenceWithRule,
): number | undefined {
  const upcoming = laterOccurrences(db, kind, occurrence, today() - 1).find(({ moment }) => moment > unixNow())
  return upcoming?.eventID
}
