import { runNextStep } from '../../core/concurrency/backgroundLoop.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime, toUnixTime, type Day } from '../../core/time/localTime.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { copyMutes } from '../../entries/readers.ts'
import { dayIDOf, freeDayID } from './dayIDs.ts'
import type { SeriesEntry, OccurrenceWithRule, LaterOccurrence, SeriesKind } from './seriesKind.ts'
import { seriesDates, lastOf, rulesOf } from './rule.ts'

const today = (): Day => Math.floor(unixNow() / secondsPerDay)

/** Stores the occurrences of a series some time ahead. A scheduled job adds the next ones. */
export function occurrenceAdder<Times, Moments, Row extends OccurrenceWithRule>(kind: SeriesKind<Times, Moments, Row>) {
  const { name, entries, versions, days, moment, horizon, momentsOn } = kind

  const readEntry = (db: Database, taskID: number) =>
    db.get<SeriesEntry<Times>>(
      `SELECT ${versions}.*, ${entries}.*, timezone
       FROM ${entries} JOIN ${versions} ON ${versions}.ID = versionID JOIN quorls ON quorls.ID = quorlID
       WHERE ${entries}.ID = ?`,
      taskID,
    )!

  /**
   * Adds the next occurrences of one series that needs them. Returns false if no series does. A series that fails
   * doesn't block the others, because the series of all hotels are due at the same time.
   */
  function addDueOccurrences(db: Database): boolean {
    const due = db.all<{ ID: number; nextDay: Day }>(
      `SELECT ID, nextDay FROM ${entries} WHERE nextDay <= ?`,
      horizon(today(), 0),
    )
    return runNextStep(due, ({ ID, nextDay }) => {
      db.transaction(() => addOccurrences(db, ID, nextDay))
      return true
    })
  }

  /**
   * Adds the occurrences that a series should have by now, beginning with this date. Dates in `skippedDates` are
   * skipped: their occurrence exists, or was deleted or completed. After an edit, `edited` are the occurrences that it
   * has changed: new ones never get the content of others.
   */
  function addOccurrences(
    db: Database,
    taskID: number,
    from: Day,
    skippedDates = new Set<Day>(),
    edited?: Set<number>,
  ) {
    const entry = readEntry(db, taskID)
    const { timezone } = entry
    const rules = rulesOf(entry)
    const until = horizon(today(), lastOf(rules).firstDay)
    const existing = db.all<
      Pick<LaterOccurrence, 'eventID' | 'dayID' | 'planned' | 'versionID' | 'moment'> & { isShared: 0 | 1 }
    >(
      `SELECT eventID, dayID, planned, versionID, ${moment} AS moment, isShared
       FROM (SELECT *, count(*) OVER (PARTITION BY versionID) > 1 AS isShared FROM ${days} WHERE taskID = ?)
       WHERE dayID >= ? OR planned >= ? OR ${moment} >= ? ORDER BY planned`,
      taskID,
      dayIDOf(from),
      from - 1,
      toUnixTime({ day: from, seconds: 0 }, timezone),
    )
    const usedDayIDs = new Set(existing.map(({ dayID }) => dayID))
    // Dates of existing occurrences: the planned ones, and those to which occurrences were moved.
    const takenDates = new Set(
      existing.flatMap(occurrence => [occurrence.planned, localTime(occurrence.moment, timezone).day]),
    )
    // A new occurrence between existing ones gets the content of the last one before it that wasn't edited on its own.
    const shared = existing.filter(({ isShared, eventID }) => isShared && edited?.has(eventID) !== false)
    const contentOn = (date: Day): Times & Pick<LaterOccurrence, 'versionID'> => {
      const previous = shared.findLast(occurrence => occurrence.planned < date)
      if (!previous || previous === shared.at(-1) || previous.versionID === entry.versionID) return entry
      return { ...kind.timesOf(db, previous, timezone), versionID: previous.versionID }
    }
    const added = seriesDates(rules, Math.max(from, today() - kind.maxPastDays), until)
      .filter(date => !skippedDates.has(date) && !takenDates.has(date))
      .map(date => {
        const content = contentOn(date)
        const { versionID } = content
        return { dayID: freeDayID(date, usedDayIDs), planned: date, versionID, ...momentsOn(date, content, timezone) }
      })
    if (added.length) kind.addDays(db, entry, added)
    for (const { dayID } of added) copyMutes(db, { kind: name, ID: taskID, dayID })
    const nextDates = seriesDates(rules, Math.max(from, until + 1), Infinity, skippedDates.size + 1)
    db.update(entries, taskID, { nextDay: nextDates.find(date => !skippedDates.has(date)) ?? null })
  }

  return { readEntry, addOccurrences, addDueOccurrences }
}
