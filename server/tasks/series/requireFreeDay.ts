import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { formError } from '../../core/httpError.ts'
import { localTime, toUnixTime, type Day } from '../../core/time/localTime.ts'
import { rulesOf, seriesDates } from './rule.ts'
import { momentOf, readEntry, repeats } from './series.ts'
import type { SeriesEntry, SeriesInput, SeriesKind, SeriesTypes } from './seriesKind.ts'

/** An occurrence, as the error message describes it. */
type TitledOccurrence<Types extends SeriesTypes> = Types['times'] & Types['moments'] & { title: string }

/**
 * Throws if an occurrence is moved to a date that another occurrence of its series has:
 *
 * | The user edits        | These occurrences block their date                                                 |
 * | --------------------- | ---------------------------------------------------------------------------------- |
 * | one occurrence        | all others, also those that aren't stored yet                                      |
 * | it and all later ones | earlier ones, and later ones that were started or done, or that users responded to |
 */
export function requireFreeDay<Types extends SeriesTypes>(
  db: Database,
  kind: SeriesKind<Types>,
  edited: Types['row'],
  input: SeriesInput<Types['times']>,
  mode: EditMode,
) {
  const date = input.series.firstDay
  if (!date || !repeats(edited)) return
  const entry = readEntry<Types['times']>(db, kind, edited.taskID)
  const { timezone } = entry
  if (localTime(momentOf(kind, edited), timezone).day === date) return

  const blocking = findBlockingOccurrence(db, kind, entry, edited, date, mode)
  if (!blocking) return
  const describe = (occurrence: TitledOccurrence<Types>) => ({ name: occurrence.title, ...kind.span(occurrence) })
  throw formError('DAYID_COLLISION', {
    errorInfo: {
      appointment1: describe({ ...input, ...kind.momentsOn(date, input, timezone) }),
      appointment2: describe(blocking),
    },
  })
}

/** Returns an occurrence that blocks this date for the edited one. See `requireFreeDay()`. */
function findBlockingOccurrence<Types extends SeriesTypes>(
  db: Database,
  kind: SeriesKind<Types>,
  entry: SeriesEntry<Types['times']>,
  edited: Types['row'],
  date: Day,
  mode: EditMode,
): TitledOccurrence<Types> | undefined {
  const occurrences = db.all<TitledOccurrence<Types> & { makesWay: 0 | 1 }>(
    `SELECT *, ${kind.isOpen} AND ${kind.moment} > ? AND planned > ? AND NOT ${kind.isFixed} AND NOT ${kind.hasResponses} AS makesWay
     FROM ${kind.days} JOIN ${kind.versions} ON ${kind.versions}.ID = versionID
     WHERE ${kind.days}.taskID = ? AND eventID != ? AND ${kind.moment} >= ? AND ${kind.moment} < ?`,
    momentOf(kind, edited),
    edited.planned,
    edited.taskID,
    edited.eventID,
    toUnixTime({ day: date, seconds: 0 }, entry.timezone),
    toUnixTime({ day: date + 1, seconds: 0 }, entry.timezone),
  )
  // Later occurrences only make way if they change together with the edited one.
  if (mode === 'future') return occurrences.find(({ makesWay }) => !makesWay)
  if (occurrences[0]) return occurrences[0]
  if (!willTakePlaceOn(entry, date)) return undefined
  return { ...entry, ...kind.momentsOn(date, entry, entry.timezone) }
}

/** Whether a series will get an occurrence on this date that isn't stored yet. */
const willTakePlaceOn = (entry: SeriesEntry<unknown>, date: Day): boolean =>
  entry.nextDay !== null && date >= entry.nextDay && seriesDates(rulesOf(entry), date, date).length > 0
