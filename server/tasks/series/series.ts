import { isDeepStrictEqual } from 'node:util'
import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime, toUnixTime, type Day } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { deleteEntryData, occurrencesWithData } from '../../entries/readers.ts'
import { formError } from '../../core/httpError.ts'
import { mapDates, continueSeries } from './continueSeries.ts'
import { occurrenceAdder } from './addOccurrences.ts'
import type {
  SeriesEntry,
  PreviousOccurrence,
  OccurrenceWithRule,
  LaterOccurrence,
  SeriesOccurrence,
  SeriesKind,
  VersionRow,
  SeriesInput,
} from './seriesKind.ts'
import { columnsOf, seriesDates, lastOf, requireEnd, rulesOf, cutRulesAfter, type Rules } from './rule.ts'

export const repeats = ({ repeatType, isTemplate }: Pick<OccurrenceWithRule, 'repeatType' | 'isTemplate'>) =>
  repeatType !== 'noRepeat' && !isTemplate

/** Whether the series has later occurrences. */
export const hasLaterOccurrences = (occurrence: OccurrenceWithRule) =>
  repeats(occurrence) && seriesDates(rulesOf(occurrence), occurrence.planned + 1, Infinity, 1).length > 0

/** Called with the occurrences that will be deleted, while they still exist. */
type BeforeDelete = (dayIDs: number[]) => void

/**
 * How tasks and appointments repeat.
 *
 * A series has a list of repeat rules, one after the other, which define its dates. Each date gets an occurrence, which
 * is stored some time ahead. The content of an occurrence is a version, which it may share with others.
 *
 * | A user edits                               | Effect on the other occurrences of the series              |
 * | ------------------------------------------ | ---------------------------------------------------------- |
 * | one occurrence                             | none, and it keeps its date in the series if it is moved   |
 * | it and all later ones: content or time     | later ones take over only what was changed (`mergeChange`) |
 * | it and all later ones: rhythm, date or end | the dates of the series change from here on:               |
 * | - an occurrence has a new date             | it moves there                                             |
 * | - an occurrence has none                   | it is deleted, unless somebody has started it              |
 * | - a new date has no occurrence             | it gets one                                                |
 *
 * - Earlier occurrences never change.
 * - A date whose occurrence was deleted stays empty.
 * - An occurrence keeps its ID when it moves, and so its comments and answers.
 * - One occurrence too many is better than a missing one. So an occurrence that was deleted, completed or started only
 *   fills a new date in the same week or month.
 *
 * Call all functions that change something inside a transaction.
 */
export function seriesOf<Times, Moments, Row extends OccurrenceWithRule>(kind: SeriesKind<Times, Moments, Row>) {
  const { name, entries, versions, days, moment, momentsOn, isStarted } = kind
  const { readEntry, addOccurrences, addDueOccurrences } = occurrenceAdder(kind)
  /** Appointments can't be started: they stay as they are once they have begun. */
  const isFixed = isStarted ?? ((_db: Database, occurrence: LaterOccurrence) => occurrence.moment <= unixNow())

  /** Applies an edit of one occurrence to the others. `before` is the occurrence before the edit. */
  function change(
    db: Database,
    edited: Row,
    before: PreviousOccurrence<Row>,
    input: SeriesInput<Times>,
    mode: EditMode,
  ) {
    if (!repeats(before)) start(db, edited, input)
    else if (mode === 'future') changeFrom(db, edited, before, input)
  }

  function changeFrom(db: Database, edited: Row, before: PreviousOccurrence<Row>, input: SeriesInput<Times>) {
    const { taskID, eventID } = edited
    const previous = readEntry(db, taskID)
    const { timezone } = previous
    const isContentInUse = usesRegularContent(db, previous, before)
    const later = laterOccurrences(db, before)
    const date = before[moment] ? localTime(before[moment], timezone).day : 0
    const continuation = continueSeries(rulesOf(previous), { planned: before.planned, date }, input.series)
    const fixed = new Set(later.filter(occurrence => isFixed(db, occurrence)))
    const moving = new Set(later.flatMap(occurrence => (fixed.has(occurrence) ? [] : occurrence.planned)))
    const dates = continuation && mapDates(datesWithOccurrence(previous, before, later), moving, continuation)
    if (continuation) db.update(days, eventID, { planned: continuation.planned }, 'eventID')

    const dateOf = ({ planned }: LaterOccurrence) => (dates ? dates.get(planned) : planned)
    const deleted = new Set(later.filter(occurrence => dateOf(occurrence) === undefined && !fixed.has(occurrence)))
    const remaining = later.filter(occurrence => !deleted.has(occurrence))
    const keepsTime = hasTimeOfDay(before, input, timezone)
    const timesOf = (occurrence: LaterOccurrence) => (keepsTime ? kind.timesOf(db, occurrence, timezone) : input)
    const newVersionOf = createVersionMap(db, edited, before, [previous, ...later])
    for (const occurrence of remaining) {
      const planned = dateOf(occurrence) ?? occurrence.planned
      const { day: actual } = localTime(occurrence.moment, timezone)
      // An occurrence that was moved on its own keeps its date, unless the edited occurrence is on that date now.
      const keepsDate = planned === occurrence.planned ? actual !== input.series.firstDay : fixed.has(occurrence)
      const moments =
        !(keepsDate && keepsTime) && momentsOn(keepsDate ? actual : planned, timesOf(occurrence), timezone)
      db.update(
        days,
        occurrence.eventID,
        { versionID: newVersionOf(occurrence.versionID), planned, ...moments },
        'eventID',
      )
    }
    kind.applyToLater?.(db, edited, before, remaining)
    removeDays(
      db,
      taskID,
      [...deleted].map(({ dayID }) => dayID),
    )

    if (continuation && input.series.type === 'noRepeat') {
      const hasOthers = db.get(`SELECT 1 FROM ${days} WHERE taskID = ? AND eventID != ?`, taskID, eventID)
      return hasOthers ? endSeries(db, taskID, continuation.rules) : start(db, edited, input)
    }
    // If the series had ended, and no occurrence has its regular content any more, new ones are like the edited one.
    const nextContent = isContentInUse ? { ...edited, versionID: newVersionOf(previous.versionID) } : edited
    db.update(entries, taskID, { versionID: nextContent.versionID, ...(continuation && columnsOf(continuation.rules)) })
    if (isContentInUse) kind.prepareNext?.(db, nextContent, keepsTime ? previous : input, before)
    else kind.prepareNext?.(db, edited, input)
    if (!continuation) return
    const changed = new Set([edited, ...remaining].map(occurrence => occurrence.eventID))
    addOccurrences(db, taskID, continuation.planned + 1, new Set(dates!.values()), changed)
  }

  /** Whether any occurrence has the regular content of the series, or will get it. */
  const usesRegularContent = (db: Database, { ID, versionID, nextDay }: SeriesEntry<Times>, before: Row) =>
    nextDay !== null ||
    versionID === before.versionID ||
    Boolean(db.get(`SELECT 1 FROM ${days} WHERE taskID = ? AND versionID = ?`, ID, versionID))

  /** Returns the later dates that have ever had an occurrence, even if it was deleted, completed early or moved. */
  function datesWithOccurrence(entry: SeriesEntry<Times>, { planned }: Row, later: LaterOccurrence[]): Set<Day> {
    const rules = rulesOf(entry)
    const lastCreated = entry.nextDay === null ? lastOf(rules).lastDay! : entry.nextDay - 1
    return new Set([...later.map(occurrence => occurrence.planned), ...seriesDates(rules, planned + 1, lastCreated)])
  }

  /** Whether an occurrence is at this time of day already. */
  function hasTimeOfDay(occurrence: Row, times: Times, timezone: string) {
    const { day: date } = localTime(occurrence[moment] ?? 0, timezone)
    const moments = momentsOn(date, times, timezone)
    return isDeepStrictEqual({ ...occurrence, ...moments }, { ...occurrence })
  }

  /** Returns a function that maps a version to the one that replaces it. Occurrences that shared a version still do. */
  function createVersionMap(
    db: Database,
    edited: Row,
    before: PreviousOccurrence<Row>,
    others: Pick<SeriesOccurrence, 'versionID'>[],
  ) {
    const newVersions = new Map([[before.versionID, edited.versionID]])
    const all = db.all<VersionRow<Row>>(
      `SELECT * FROM ${versions} WHERE ID IN (SELECT value FROM json_each(?))`,
      JSON.stringify(others.map(occurrence => occurrence.versionID)),
    )
    return (versionID: number): number => {
      const own = all.find(({ ID }) => ID === versionID)!
      const renewed = newVersions.get(versionID) ?? kind.mergeVersion(db, own, edited, before, all)
      newVersions.set(versionID, renewed)
      return renewed
    }
  }

  /**
   * Stores the repeat rule of a new series, and adds the occurrences after the first one. Templates only store the
   * rule.
   */
  function start(db: Database, occurrence: Row, input: SeriesInput<Times>) {
    const { taskID, eventID, versionID, isTemplate } = occurrence
    const { series } = input
    requireEnd(series)
    if (series.firstDay) db.update(days, eventID, { planned: series.firstDay }, 'eventID')
    db.update(entries, taskID, { versionID, ...columnsOf([series]), nextDay: null })
    if (series.type === 'noRepeat' || isTemplate) return
    kind.prepareNext?.(db, occurrence, input)
    addOccurrences(db, taskID, series.firstDay + 1)
  }

  /** Deletes an occurrence, alone or with all later ones except those that were started or have taken place. */
  function remove(db: Database, occurrence: Row, mode: EditMode, beforeDelete?: BeforeDelete) {
    const later = mode === 'future' ? laterOccurrences(db, occurrence).filter(one => !isFixed(db, one)) : []
    const dayIDs = [occurrence, ...later].map(({ dayID }) => dayID)
    beforeDelete?.(dayIDs)
    // Otherwise the series would continue as soon as an earlier occurrence is edited with all later ones.
    if (mode === 'future') endBefore(db, occurrence)
    removeDays(db, occurrence.taskID, dayIDs)
  }

  /** Deletes occurrences, and the task or appointment with its last one. */
  function removeDays(db: Database, taskID: number, dayIDs: number[]) {
    if (!dayIDs.length) return
    const entry = { kind: name, ID: taskID }
    // Only some occurrences have comments, files and the like that have to be deleted, too.
    const withTraces = occurrencesWithData(db, entry)
    for (const dayID of dayIDs) db.run(`DELETE FROM ${days} WHERE taskID = ? AND dayID = ?`, taskID, dayID)
    const touched = dayIDs.filter(dayID => withTraces.has(dayID))
    if (touched.length) deleteEntryData(db, entry, touched)
    if (db.get(`SELECT 1 FROM ${days} WHERE taskID = ?`, taskID)) return
    if (db.get(`SELECT 1 FROM ${entries} WHERE ID = ? AND nextDay IS NOT NULL`, taskID)) return
    db.run(`DELETE FROM ${entries} WHERE ID = ?`, taskID)
    deleteEntryData(db, entry)
  }

  /**
   * Throws if an occurrence is moved to a date that another occurrence of its series has. Later occurrences that change
   * together with it make way, unless users have commented on them or answered.
   */
  function requireFreeDay(db: Database, edited: Row, input: SeriesInput<Times>, mode: EditMode) {
    const date = input.series.firstDay
    if (!date || !repeats(edited)) return
    const entry = readEntry(db, edited.taskID)
    const { timezone, nextDay: next } = entry
    if (localTime(edited[moment] ?? 0, timezone).day === date) return
    const others = db.all<LaterOccurrence & Times & Moments & { title: string; isLater: 0 | 1 }>(
      `SELECT *, ${moment} AS moment, ${kind.isOpen} AND ${moment} > ? AND planned > ? AS isLater
       FROM ${days} JOIN ${versions} ON ${versions}.ID = versionID
       WHERE ${days}.taskID = ? AND eventID != ? AND ${moment} >= ? AND ${moment} < ?`,
      edited[moment] ?? 0,
      edited.planned,
      edited.taskID,
      edited.eventID,
      toUnixTime({ day: date, seconds: 0 }, timezone),
      toUnixTime({ day: date + 1, seconds: 0 }, timezone),
    )
    const makesWay = (occurrence: LaterOccurrence & { isLater: 0 | 1 }) =>
      mode === 'future' && occurrence.isLater && !isFixed(db, occurrence) && !kind.hasResponses(db, occurrence)
    const other = others.find(occurrence => !makesWay(occurrence))
    const isFutureDate =
      mode === 'onlyMe' && next !== null && date >= next && seriesDates(rulesOf(entry), date, date).length > 0
    if (!other && !isFutureDate) return
    const shown = (occurrence: Times & Moments & { title: string }) => ({
      name: occurrence.title,
      ...kind.span(occurrence),
    })
    throw formError('DAYID_COLLISION', {
      errorInfo: {
        appointment1: shown({ ...input, ...momentsOn(date, input, timezone) }),
        appointment2: shown(other ?? { ...entry, ...momentsOn(date, entry, timezone) }),
      },
    })
  }

  const endBefore = (db: Database, occurrence: Row) =>
    endSeries(db, occurrence.taskID, cutRulesAfter(rulesOf(occurrence), occurrence.planned - 1))

  /**
   * Returns the later occurrences that change together with this one. If this one has no deadline, its date in the
   * series decides which ones are later.
   */
  const laterOccurrences = (db: Database, occurrence: Row, after = 0) =>
    db.all<LaterOccurrence>(
      `SELECT eventID, versionID, ${days}.taskID, dayID, planned, ${moment} AS moment, options
       FROM ${days} JOIN ${versions} ON ${versions}.ID = versionID
       WHERE ${days}.taskID = ?1 AND eventID != ?2 AND ${kind.isOpen} AND iif(?3, ${moment} > ?3, ${moment} AND planned > ?4)
         AND ${moment} > ?5
       ORDER BY ${moment}`,
      occurrence.taskID,
      occurrence.eventID,
      occurrence[moment] ?? 0,
      occurrence.planned,
      after,
    )

  /** Returns the next occurrence that changes with this one. Notifications refer to it if the edited one has ended. */
  const nextOccurrence = (db: Database, occurrence: Row): number[] =>
    laterOccurrences(db, occurrence, unixNow())
      .slice(0, 1)
      .map(({ eventID }) => eventID)

  /** Ends a series, but keeps its occurrences. */
  const endSeries = (db: Database, taskID: number, rules: Rules) =>
    db.update(entries, taskID, { nextDay: null, ...columnsOf(rules) })

  return { start, change, nextOccurrence, endBefore, remove, removeDays, requireFreeDay, addDueOccurrences }
}
