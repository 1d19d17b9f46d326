import { isDeepStrictEqual } from 'node:util'
import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import { runNextStep } from '../../core/concurrency/backgroundLoop.ts'
import type { Database } from '../../core/data/database.ts'
import { formError } from '../../core/httpError.ts'
import { localTime, toUnixTime, type Day } from '../../core/time/localTime.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { copyMutes, deleteEntryData, occurrencesWithData } from '../../entries/readers.ts'
import { dayIDOf } from './dayIDs.ts'
import { laterThan, planEdit, planNext, planStart, type Occurrence, type SeriesPlan } from './planSeries.ts'
import { columnsOf, cutRulesAfter, lastOf, rulesOf, seriesDates } from './rule.ts'
import type {
  OccurrenceWithRule,
  PreviousOccurrence,
  SeriesEntry,
  SeriesInput,
  SeriesKind,
  VersionRow,
} from './seriesKind.ts'

export const repeats = ({ repeatType, isTemplate }: Pick<OccurrenceWithRule, 'repeatType' | 'isTemplate'>) =>
  repeatType !== 'noRepeat' && !isTemplate

/** Whether the series has later occurrences. */
export const hasLaterOccurrences = (occurrence: OccurrenceWithRule) =>
  repeats(occurrence) && seriesDates(rulesOf(occurrence), occurrence.planned + 1, Infinity, 1).length > 0

const today = (): Day => Math.floor(unixNow() / secondsPerDay)

/** The version and the time of day of an occurrence. */
type Content<Times> = Times & { versionID: number }

/** Called with the occurrences that will be deleted, while they still exist. */
type BeforeDelete = (dayIDs: number[]) => void

/**
 * Reads and stores the series of tasks and appointments. `planSeries.ts` decides what changes.
 *
 * Call all functions that change something inside a transaction.
 */
export function seriesOf<Times, Moments, Row extends OccurrenceWithRule>(kind: SeriesKind<Times, Moments, Row>) {
  const { name, entries, versions, days, moment, momentsOn, horizon, maxPastDays } = kind

  const readEntry = (db: Database, taskID: number) =>
    db.get<SeriesEntry<Times>>(
      `SELECT ${versions}.*, ${entries}.*, timezone
       FROM ${entries} JOIN ${versions} ON ${versions}.ID = versionID JOIN quorls ON quorls.ID = quorlID
       WHERE ${entries}.ID = ?`,
      taskID,
    )!

  /**
   * Returns a series with its occurrences since this date. If one of them has just been edited, `before` is its previous
   * state.
   */
  function readSeries(db: Database, taskID: number, since: Day = 0, before?: Row) {
    const entry = readEntry(db, taskID)
    const rows = db.all<Omit<Occurrence, 'date'>>(
      `SELECT eventID, versionID, dayID, planned, ${moment} AS moment, ${kind.isOpen} AS isOpen, ${kind.isFixed} AS isFixed
       FROM ${days} WHERE taskID = ? AND (dayID >= ? OR planned >= ? OR ${moment} >= ?) ORDER BY ${moment}`,
      taskID,
      dayIDOf(since),
      since,
      toUnixTime({ day: since, seconds: 0 }, entry.timezone),
    )
    const occurrences = rows.map(row => {
      const previous = row.eventID === before?.eventID && { versionID: before.versionID, moment: before[moment] ?? 0 }
      const occurrence = { ...row, ...previous }
      return { ...occurrence, date: occurrence.moment && localTime(occurrence.moment, entry.timezone).day }
    })
    return { ...entry, rules: rulesOf(entry), occurrences, today: today(), horizon, maxPastDays }
  }

  /** Stores the repeat rule of a new task or appointment, and adds the occurrences after the first one. */
  function start(db: Database, first: Row, input: SeriesInput<Times>) {
    const series = readSeries(db, first.taskID)
    const plan = planStart(series, series.occurrences[0]!, input.series)
    storePlan(db, series, plan, first, { ...first, files: [] }, input)
  }

  /** Applies an edit of one occurrence to the others. `before` is the occurrence before the edit. */
  function change(
    db: Database,
    edited: Row,
    before: PreviousOccurrence<Row>,
    input: SeriesInput<Times>,
    mode: EditMode,
  ) {
    if (repeats(before) && mode === 'onlyMe') return
    const series = readSeries(db, edited.taskID, 0, before)
    const previous = series.occurrences.find(({ eventID }) => eventID === edited.eventID)!
    const plan = repeats(before) ? planEdit : planStart
    storePlan(db, series, plan(series, previous, input.series), edited, before, input)
  }

  function storePlan(
    db: Database,
    series: SeriesEntry<Times>,
    plan: SeriesPlan,
    edited: Row,
    before: PreviousOccurrence<Row>,
    input: SeriesInput<Times>,
  ) {
    const { ID: taskID, timezone, isTemplate } = series
    const { rules, changed, deleted, added, nextDay, content } = plan
    const later = changed.map(({ occurrence }) => occurrence)
    const oldVersions = readVersions(db, [series, ...later, ...deleted])
    // Occurrences that shared a version still do.
    const newVersions = new Map([[before.versionID, edited.versionID]])
    const models = added.flatMap(({ like }) => like ?? [])
    for (const { versionID } of [...later, ...(content === 'merged' ? [series] : []), ...models]) {
      if (newVersions.has(versionID)) continue
      const own = oldVersions.get(versionID)!
      newVersions.set(versionID, kind.mergeVersion(db, own, edited, before, [...oldVersions.values()]))
    }
    const keepsTime = hasTimeOfDay(before, input, timezone)
    // If no later occurrence shares the version of the edited one, only `before` contains it.
    const newContentOf = ({ versionID, moment }: Occurrence): Content<Times> => ({
      ...(keepsTime ? kind.timesOf(oldVersions.get(versionID) ?? before, moment, timezone) : input),
      versionID: newVersions.get(versionID)!,
    })

    db.update(days, edited.eventID, { planned: plan.planned }, 'eventID')
    for (const { occurrence, planned, date } of changed) {
      const newContent = newContentOf(occurrence)
      const keepsMoments = keepsTime && date === occurrence.date
      const moments = !keepsMoments && momentsOn(date, newContent, timezone)
      db.update(days, occurrence.eventID, { versionID: newContent.versionID, planned, ...moments }, 'eventID')
    }
    const withOptions = later.map(one => ({ ...one, options: oldVersions.get(one.versionID)!.options }))
    kind.applyToLater?.(db, edited, before, withOptions)
    const deletedIDs = deleted.map(({ dayID }) => dayID)
    removeDays(db, taskID, deletedIDs)

    db.update(entries, taskID, { ...columnsOf(rules), nextDay })
    if (content === 'unchanged') return
    const isMerged = content === 'merged'
    const versionID = isMerged ? newVersions.get(series.versionID)! : edited.versionID
    const nextContent = { ...(isMerged && keepsTime ? series : input), versionID }
    db.update(entries, taskID, { versionID })
    if (repeats({ repeatType: lastOf(rules).type, isTemplate })) {
      kind.prepareNext?.(db, { ...edited, versionID }, nextContent, isMerged ? before : undefined)
    }
    addOccurrences(db, series, added, like => (like ? newContentOf(like) : nextContent))
  }

  const readVersions = (db: Database, occurrences: { versionID: number }[]) =>
    new Map(
      db
        .all<VersionRow<Row>>(
          `SELECT * FROM ${versions} WHERE ID IN (SELECT value FROM json_each(?))`,
          JSON.stringify(occurrences.map(({ versionID }) => versionID)),
        )
        .map(version => [version.ID, version]),
    )

  /** Whether an occurrence is at this time of day already. */
  function hasTimeOfDay(occurrence: Row, times: Times, timezone: string) {
    const { day: date } = localTime(occurrence[moment] ?? 0, timezone)
    const moments = momentsOn(date, times, timezone)
    return isDeepStrictEqual({ ...occurrence, ...moments }, { ...occurrence })
  }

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
      db.transaction(() => {
        const series = readSeries(db, ID, nextDay)
        const next = planNext(series, nextDay)
        addOccurrences(db, series, next.added, () => series)
        db.update(entries, ID, { nextDay: next.nextDay })
      })
      return true
    })
  }

  function addOccurrences(
    db: Database,
    series: SeriesEntry<Times>,
    added: SeriesPlan['added'],
    contentOf: (like?: Occurrence) => Content<Times>,
  ) {
    const occurrences = added.map(({ dayID, planned, like }) => {
      const content = contentOf(like)
      return { dayID, planned, versionID: content.versionID, ...momentsOn(planned, content, series.timezone) }
    })
    if (occurrences.length) kind.addDays(db, series, occurrences)
    for (const { dayID } of occurrences) copyMutes(db, { kind: name, ID: series.ID, dayID })
  }

  /** Deletes an occurrence, alone or with all later ones except those that were started or have taken place. */
  function remove(db: Database, occurrence: Row, mode: EditMode, beforeDelete?: BeforeDelete) {
    const later = mode === 'future' ? laterOccurrences(db, occurrence).filter(({ isFixed }) => !isFixed) : []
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
    const others = db.all<Times & Moments & { title: string; makesWay: 0 | 1 }>(
      `SELECT *, ${kind.isOpen} AND ${moment} > ? AND planned > ? AND NOT ${kind.isFixed} AND NOT ${kind.hasResponses} AS makesWay
       FROM ${days} JOIN ${versions} ON ${versions}.ID = versionID
       WHERE ${days}.taskID = ? AND eventID != ? AND ${moment} >= ? AND ${moment} < ?`,
      edited[moment] ?? 0,
      edited.planned,
      edited.taskID,
      edited.eventID,
      toUnixTime({ day: date, seconds: 0 }, timezone),
      toUnixTime({ day: date + 1, seconds: 0 }, timezone),
    )
    const other = others.find(({ makesWay }) => mode === 'onlyMe' || !makesWay)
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

  const laterOccurrences = (db: Database, occurrence: Row, since?: Day) =>
    laterThan({ ...occurrence, moment: occurrence[moment] ?? 0 }, readSeries(db, occurrence.taskID, since).occurrences)

  /** Returns the next occurrence that changes with this one. Notifications refer to it if the edited one has ended. */
  const nextOccurrence = (db: Database, occurrence: Row): number[] =>
    laterOccurrences(db, occurrence, today() - 1)
      .filter(({ moment }) => moment > unixNow())
      .slice(0, 1)
      .map(({ eventID }) => eventID)

  /** Ends a series before this occurrence, but keeps all occurrences. */
  const endBefore = (db: Database, occurrence: Row) =>
    db.update(entries, occurrence.taskID, {
      nextDay: null,
      ...columnsOf(cutRulesAfter(rulesOf(occurrence), occurrence.planned - 1)),
    })

  return { start, change, nextOccurrence, endBefore, remove, removeDays, requireFreeDay, addDueOccurrences }
}
