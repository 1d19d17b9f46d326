import { nextStep } from '../../core/aside/inSteps.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime, momentOf, type Day } from '../../core/time/localTime.ts'
import { day as secondsOfDay, unixNow } from '../../core/time/time.ts'
import { takeOverIgnorers } from '../../entries/readers.ts'
import { dayIDOf, freeDayID } from './dayIDs.ts'
import type { Entry, FullDay, LaterDay, SeriesKind } from './kind.ts'
import { daysOf, lastOf, rulesOf } from './rule.ts'

const today = (): Day => Math.floor(unixNow() / secondsOfDay)

/** The days of a series are stored some time ahead, and the clock brings the next. */
export function growing<Times, Moments, Row extends FullDay>(kind: SeriesKind<Times, Moments, Row>) {
  const { name, entries, versions, days, moment, horizon, momentsOn } = kind

  const readEntry = (db: Database, taskID: number) =>
    db.get<Entry<Times>>(
      `SELECT ${versions}.*, ${entries}.*, timezone
       FROM ${entries} JOIN ${versions} ON ${versions}.ID = versionID JOIN quorls ON quorls.ID = quorlID
       WHERE ${entries}.ID = ?`,
      taskID,
    )!

  /**
   * Lets the next series have its days, whatever fails with another one: those of all hotels are due at the same moment.
   * Costs next to nothing when there is none. Tells whether there was any.
   */
  function growNext(db: Database): boolean {
    const due = db.all<{ ID: number; nextDay: Day }>(
      `SELECT ID, nextDay FROM ${entries} WHERE nextDay <= ?`,
      horizon(today(), 0),
    )
    return nextStep(due, ({ ID, nextDay }) => {
      db.transaction(() => grow(db, ID, nextDay))
      return true
    })
  }

  /** Adds the days that a series should have by now, from this date on. Those that it `had` don't come back. */
  function grow(db: Database, taskID: number, from: Day, had = new Set<Day>()) {
    const entry = readEntry(db, taskID)
    const { timezone } = entry
    const rules = rulesOf(entry)
    const until = horizon(today(), lastOf(rules).firstDay)
    const present = db.all<Pick<LaterDay, 'dayID' | 'planned' | 'versionID' | 'moment'> & { isShared: 0 | 1 }>(
      `SELECT dayID, planned, versionID, ${moment} AS moment, isShared
       FROM (SELECT *, count(*) OVER (PARTITION BY versionID) > 1 AS isShared FROM ${days} WHERE taskID = ?)
       WHERE dayID >= ? OR planned >= ? OR ${moment} >= ? ORDER BY planned`,
      taskID,
      dayIDOf(from),
      from - 1,
      momentOf({ day: from, seconds: 0 }, timezone),
    )
    const used = new Set(present.map(({ dayID }) => dayID))
    // Somebody may have moved another day there.
    const taken = new Set(present.flatMap(one => [one.planned, localTime(one.moment, timezone).day]))
    // A date between others says what those before it say, but for what was changed in a single one.
    const shared = present.filter(one => one.isShared)
    const contentOn = (date: Day): Times & Pick<LaterDay, 'versionID'> => {
      const former = shared.findLast(one => one.planned < date)
      if (!former || former === shared.at(-1) || former.versionID === entry.versionID) return entry
      return { ...kind.timesOf(db, former, timezone), versionID: former.versionID }
    }
    const added = daysOf(rules, Math.max(from, today() - kind.behind), until)
      .filter(date => !had.has(date) && !taken.has(date))
      .map(date => {
        const content = contentOn(date)
        const { versionID } = content
        return { dayID: freeDayID(date, used), planned: date, versionID, ...momentsOn(date, content, timezone) }
      })
    if (added.length) kind.addDays(db, entry, added)
    for (const { dayID } of added) takeOverIgnorers(db, { kind: name, ID: taskID, dayID })
    const ahead = daysOf(rules, Math.max(from, until + 1), Infinity, had.size + 1)
    db.update(entries, taskID, { nextDay: ahead.find(date => !had.has(date)) ?? null })
  }

  return { readEntry, grow, growNext }
}
