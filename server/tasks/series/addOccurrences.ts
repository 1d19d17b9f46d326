import { runNextStep } from '../../core/concurrency/backgroundLoop.ts'
import type { Database } from '../../core/data/database.ts'
import type { Day } from '../../core/time/localTime.ts'
import { copyMutes } from '../../entries/readers.ts'
import { planNext } from './planSeries.ts'
import { readSeries, today } from './series.ts'
import type { SeriesEntry, SeriesKind, SeriesTypes } from './seriesKind.ts'

/** The version and the time of day of an occurrence. */
export interface Content<Times> {
  versionID: number
  times: Times
}

interface AddedOccurrence<Times> extends Content<Times> {
  dayID: number
  planned: Day
}

/** Adds occurrences to a series. Call this inside a transaction. */
export function addOccurrences<Types extends SeriesTypes>(
  db: Database,
  kind: SeriesKind<Types>,
  series: SeriesEntry<Types['times']>,
  added: AddedOccurrence<Types['times']>[],
) {
  if (!added.length) return
  const occurrences = added.map(({ dayID, planned, versionID, times }) => {
    const moments = kind.momentsOn(planned, times, series.timezone)
    return { dayID, planned, versionID, ...moments }
  })
  kind.addDays(db, series, occurrences)
  for (const { dayID } of added) copyMutes(db, { kind: kind.name, ID: series.ID, dayID })
}

/**
 * Adds the next occurrences of one series that needs them. Returns false if no series does. A series that fails doesn't
 * block the others, because the series of all hotels are due at the same time.
 */
export function addDueOccurrences<Types extends SeriesTypes>(db: Database, kind: SeriesKind<Types>): boolean {
  const dueSeries = db.all<{ ID: number; nextDay: Day }>(
    `SELECT ID, nextDay FROM ${kind.entries} WHERE nextDay <= ?`,
    kind.horizon(today(), 0),
  )
  return runNextStep(dueSeries, ({ ID, nextDay }) => {
    db.transaction(() => {
      const series = readSeries<Types['times']>(db, kind, ID, nextDay)
      const next = planNext(series, nextDay)
      const content = { versionID: series.versionID, times: series }
      addOccurrences(
        db,
        kind,
        series,
        next.added.map(occurrence => ({ ...occurrence, ...content })),
      )
      db.update(kind.entries, ID, { nextDay: next.nextDay })
    })
    return true
  })
}
