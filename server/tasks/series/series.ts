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

/** An occurrence before and after an edit, and the form input that has changed it. */
interface Edit<Times, Row> {
  before: PreviousOccurrence<Row>
  after: Row
  input: SeriesInput<Times>
}

/** The content of a series after an edit. */
interface NewContents<Times, Row> {
  previousVersions: Map<number, VersionRow<Row>>
  /** The IDs of the new versions, by those of the previous ones. */
  newVersionIDs: Map<number, number>
  /** Whether the edit doesn't change the time of day. Then each of the other occurrences keeps its own. */
  keepsTime: boolean
  /** Returns the new content of an existing occurrence. */
  contentOf(occurrence: Occurrence): Content<Times>
}

/** Called with the occurrences that will be deleted, while they still exist. */
type BeforeDelete = (dayIDs: number[]) => void

/**
 * Reads and stores the series of tasks and appointments. `planSeries.ts` decides what changes, and `kind` has the table
 * names and everything else in which tasks and appointments differ.
 *
 * Call all functions that change something inside a transaction.
 */
export function seriesOf<Times, Moments, Row extends OccurrenceWithRule>(kind: SeriesKind<Times, Moments, Row>) {
  /** Returns when an occurrence is due or begins, in Unix seconds. 0 without a deadline. */
  const momentOf = (occurrence: Row): number => occurrence[kind.moment] ?? 0

  const readEntry = (db: Database, taskID: number) =>
    db.get<SeriesEntry<Times>>(
      `SELECT ${kind.versions}.*, ${kind.entries}.*, timezone
       FROM ${kind.entries} JOIN ${kind.versions} ON ${kind.versions}.ID = versionID JOIN quorls ON quorls.ID = quorlID
       WHERE ${kind.entries}.ID = ?`,
      taskID,
    )!

  /**
   * Returns a series with its occurrences since this date. If one of them has just been edited, `before` is its previous
   * state.
   */
  function readSeries(db: Database, taskID: number, since: Day = 0, before?: Row) {
    const entry = readEntry(db, taskID)
    const rows = db.all<Omit<Occurrence, 'date'>>(
      `SELECT eventID, versionID, dayID, planned, ${kind.moment} AS moment, ${kind.isOpen} AS isOpen, ${kind.isFixed} AS isFixed
       FROM ${kind.days} WHERE taskID = ? AND (dayID >= ? OR planned >= ? OR ${kind.moment} >= ?) ORDER BY ${kind.moment}`,
      taskID,
      dayIDOf(since),
      since,
      toUnixTime({ day: since, seconds: 0 }, entry.timezone),
    )
    const occurrences = rows.map((row): Occurrence => {
      const isEdited = before?.eventID === row.eventID
      const versionID = isEdited ? before.versionID : row.versionID
      const moment = isEdited ? momentOf(before) : row.moment
      return { ...row, versionID, moment, date: moment && localTime(moment, entry.timezone).day }
    })
    const { horizon, maxPastDays } = kind
    return { ...entry, rules: rulesOf(entry), occurrences, today: today(), horizon, maxPastDays }
  }

  /** Stores the repeat rule of a new task or appointment, and adds the occurrences after the first one. */
  function start(db: Database, first: Row, input: SeriesInput<Times>) {
    const series = readSeries(db, first.taskID)
    const plan = planStart(series, series.occurrences[0]!, input.series)
    storePlan(db, series, plan, { before: { ...first, files: [] }, after: first, input })
  }

  /** Applies an edit of one occurrence to the others. `before` is the occurrence before the edit. */
  function change(
    db: Database,
    edited: Row,
    before: PreviousOccurrence<Row>,
    input: SeriesInput<Times>,
    mode: EditMode,
  ) {
    const changesOthers = mode === 'future' || !repeats(before)
    if (!changesOthers) return
    const series = readSeries(db, edited.taskID, 0, before)
    const previous = series.occurrences.find(({ eventID }) => eventID === edited.eventID)!
    const createPlan = repeats(before) ? planEdit : planStart
    storePlan(db, series, createPlan(series, previous, input.series), { before, after: edited, input })
  }

  /** Stores everything that an edit of one occurrence changes in its series. */
  function storePlan(db: Database, series: SeriesEntry<Times>, plan: SeriesPlan, edit: Edit<Times, Row>) {
    const contents = renewContents(db, series, plan, edit)
    db.update(kind.days, edit.after.eventID, { planned: plan.planned }, 'eventID')
    changeLater(db, series, plan, edit, contents)
    const deletedIDs = plan.deleted.map(({ dayID }) => dayID)
    removeDays(db, series.ID, deletedIDs)
    db.update(kind.entries, series.ID, { ...columnsOf(plan.rules), nextDay: plan.nextDay })
    if (plan.content === 'unchanged') return

    const nextContent = storeNextContent(db, series, plan, edit, contents)
    addOccurrences(db, series, plan.added, model => (model ? contents.contentOf(model) : nextContent))
  }

  /** Creates the new versions that an edit needs. See `NewContents`. */
  function renewContents(
    db: Database,
    series: SeriesEntry<Times>,
    plan: SeriesPlan,
    edit: Edit<Times, Row>,
  ): NewContents<Times, Row> {
    const { before, input } = edit
    const { timezone } = series
    const laterOccurrences = plan.changed.map(({ occurrence }) => occurrence)
    const previousVersions = readVersions(db, [series, ...laterOccurrences, ...plan.deleted])
    const newVersionIDs = mergeIntoVersions(db, series, plan, edit, previousVersions)
    const keepsTime = hasTimeOfDay(before, input, timezone)

    function contentOf(occurrence: Occurrence): Content<Times> {
      const versionID = newVersionIDs.get(occurrence.versionID)!
      if (!keepsTime) return { ...input, versionID }
      // If no later occurrence shares the version of the edited one, only `before` contains it.
      const previousVersion = previousVersions.get(occurrence.versionID) ?? before
      return { ...kind.timesOf(previousVersion, occurrence.moment, timezone), versionID }
    }
    return { previousVersions, newVersionIDs, keepsTime, contentOf }
  }

  /** Stores the new content and dates of later occurrences. */
  function changeLater(
    db: Database,
    { timezone }: SeriesEntry<Times>,
    { changed }: SeriesPlan,
    { before, after }: Edit<Times, Row>,
    { previousVersions, keepsTime, contentOf }: NewContents<Times, Row>,
  ) {
    for (const { occurrence, planned, date } of changed) {
      const content = contentOf(occurrence)
      const isMoved = !keepsTime || date !== occurrence.date
      const moments = isMoved ? kind.momentsOn(date, content, timezone) : undefined
      db.update(kind.days, occurrence.eventID, { versionID: content.versionID, planned, ...moments }, 'eventID')
    }
    const previousOccurrences = changed.map(({ occurrence }) => ({
      ...occurrence,
      options: previousVersions.get(occurrence.versionID)!.options,
    }))
    kind.applyToLater?.(db, after, before, previousOccurrences)
  }

  const readVersions = (db: Database, occurrences: { versionID: number }[]) =>
    new Map(
      db
        .all<VersionRow<Row>>(
          `SELECT * FROM ${kind.versions} WHERE ID IN (SELECT value FROM json_each(?))`,
          JSON.stringify(occurrences.map(({ versionID }) => versionID)),
        )
        .map(version => [version.ID, version]),
    )

  /**
   * Applies an edit to the content of the other occurrences. Returns the IDs of the new versions, by the previous ones:
   * occurrences that shared a version still do.
   */
  function mergeIntoVersions(
    db: Database,
    series: SeriesEntry<Times>,
    plan: SeriesPlan,
    { before, after }: Edit<Times, Row>,
    previousVersions: Map<number, VersionRow<Row>>,
  ): Map<number, number> {
    const versionIDs = plan.changed.map(({ occurrence }) => occurrence.versionID)
    if (plan.content === 'merged') versionIDs.push(series.versionID)
    for (const { model } of plan.added) if (model) versionIDs.push(model.versionID)

    const newVersionIDs = new Map([[before.versionID, after.versionID]])
    const allVersions = [...previousVersions.values()]
    for (const versionID of versionIDs) {
      if (newVersionIDs.has(versionID)) continue
      const version = previousVersions.get(versionID)!
      newVersionIDs.set(versionID, kind.mergeVersion(db, version, after, before, allVersions))
    }
    return newVersionIDs
  }

  /** Whether an occurrence is at this time of day already. */
  function hasTimeOfDay(occurrence: Row, times: Times, timezone: string): boolean {
    const { day: date } = localTime(momentOf(occurrence), timezone)
    const moments = kind.momentsOn(date, times, timezone)
    return isDeepStrictEqual({ ...occurrence, ...moments }, { ...occurrence })
  }

  /** Stores and returns the content that the next occurrences of a series will get. */
  function storeNextContent(
    db: Database,
    series: SeriesEntry<Times>,
    { rules, content }: SeriesPlan,
    { before, after, input }: Edit<Times, Row>,
    { newVersionIDs, keepsTime }: NewContents<Times, Row>,
  ): Content<Times> {
    // Either the series keeps its content with the same changes, or it gets that of the edited occurrence.
    const isMerged = content === 'merged'
    const versionID = isMerged ? newVersionIDs.get(series.versionID)! : after.versionID
    const nextContent = { ...(isMerged && keepsTime ? series : input), versionID }
    db.update(kind.entries, series.ID, { versionID })
    if (repeats({ repeatType: lastOf(rules).type, isTemplate: series.isTemplate })) {
      kind.prepareNext?.(db, { ...after, versionID }, nextContent, isMerged ? before : undefined)
    }
    return nextContent
  }

  /**
   * Adds the next occurrences of one series that needs them. Returns false if no series does. A series that fails
   * doesn't block the others, because the series of all hotels are due at the same time.
   */
  function addDueOccurrences(db: Database): boolean {
    const dueSeries = db.all<{ ID: number; nextDay: Day }>(
      `SELECT ID, nextDay FROM ${kind.entries} WHERE nextDay <= ?`,
      kind.horizon(today(), 0),
    )
    return runNextStep(dueSeries, ({ ID, nextDay }) => {
      db.transaction(() => {
        const series = readSeries(db, ID, nextDay)
        const next = planNext(series, nextDay)
        addOccurrences(db, series, next.added, () => series)
        db.update(kind.entries, ID, { nextDay: next.nextDay })
      })
      return true
    })
  }

  /** Adds occurrences to a series. `contentOf` returns their content: see `NewOccurrence.model`. */
  function addOccurrences(
    db: Database,
    series: SeriesEntry<Times>,
    added: SeriesPlan['added'],
    contentOf: (model?: Occurrence) => Content<Times>,
  ) {
    const occurrences = added.map(({ dayID, planned, model }) => {
      const content = contentOf(model)
      return { dayID, planned, versionID: content.versionID, ...kind.momentsOn(planned, content, series.timezone) }
    })
    if (occurrences.length) kind.addDays(db, series, occurrences)
    for (const { dayID } of occurrences) copyMutes(db, { kind: kind.name, ID: series.ID, dayID })
  }

  /** Deletes an occurrence, alone or with all later ones except those that were started or have taken place. */
  function remove(db: Database, occurrence: Row, mode: EditMode, beforeDelete?: BeforeDelete) {
    const dayIDs = [occurrence.dayID]
    if (mode === 'future') {
      const deletable = laterOccurrences(db, occurrence).filter(({ isFixed }) => !isFixed)
      dayIDs.push(...deletable.map(({ dayID }) => dayID))
    }
    beforeDelete?.(dayIDs)
    // Otherwise the series would continue as soon as an earlier occurrence is edited with all later ones.
    if (mode === 'future') endBefore(db, occurrence)
    removeDays(db, occurrence.taskID, dayIDs)
  }

  /** Deletes occurrences, and the task or appointment with its last one. */
  function removeDays(db: Database, taskID: number, dayIDs: number[]) {
    if (!dayIDs.length) return
    const entry = { kind: kind.name, ID: taskID }
    // Only some occurrences have comments, files and the like that have to be deleted, too.
    const daysWithData = occurrencesWithData(db, entry)
    for (const dayID of dayIDs) db.run(`DELETE FROM ${kind.days} WHERE taskID = ? AND dayID = ?`, taskID, dayID)
    const deletedWithData = dayIDs.filter(dayID => daysWithData.has(dayID))
    if (deletedWithData.length) deleteEntryData(db, entry, deletedWithData)

    const hasOccurrences = db.get(`SELECT 1 FROM ${kind.days} WHERE taskID = ?`, taskID)
    if (hasOccurrences) return
    const willGetOccurrences = db.get(`SELECT 1 FROM ${kind.entries} WHERE ID = ? AND nextDay IS NOT NULL`, taskID)
    if (willGetOccurrences) return
    db.run(`DELETE FROM ${kind.entries} WHERE ID = ?`, taskID)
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
    const { timezone } = entry
    if (localTime(momentOf(edited), timezone).day === date) return

    let blocking = findBlockingOccurrence(db, edited, date, timezone, mode)
    // The series may get an occurrence on this date later.
    if (!blocking && mode === 'onlyMe' && hasUpcomingDate(entry, date)) {
      blocking = { ...entry, ...kind.momentsOn(date, entry, timezone) }
    }
    if (!blocking) return
    const describe = (occurrence: Times & Moments & { title: string }) => ({
      name: occurrence.title,
      ...kind.span(occurrence),
    })
    throw formError('DAYID_COLLISION', {
      errorInfo: {
        appointment1: describe({ ...input, ...kind.momentsOn(date, input, timezone) }),
        appointment2: describe(blocking),
      },
    })
  }

  /** Returns an occurrence on this date that doesn't make way for the edited one. See `requireFreeDay()`. */
  function findBlockingOccurrence(
    db: Database,
    edited: Row,
    date: Day,
    timezone: string,
    mode: EditMode,
  ): (Times & Moments & { title: string }) | undefined {
    const occurrences = db.all<Times & Moments & { title: string; makesWay: 0 | 1 }>(
      `SELECT *, ${kind.isOpen} AND ${kind.moment} > ? AND planned > ? AND NOT ${kind.isFixed} AND NOT ${kind.hasResponses} AS makesWay
       FROM ${kind.days} JOIN ${kind.versions} ON ${kind.versions}.ID = versionID
       WHERE ${kind.days}.taskID = ? AND eventID != ? AND ${kind.moment} >= ? AND ${kind.moment} < ?`,
      momentOf(edited),
      edited.planned,
      edited.taskID,
      edited.eventID,
      toUnixTime({ day: date, seconds: 0 }, timezone),
      toUnixTime({ day: date + 1, seconds: 0 }, timezone),
    )
    // The others only make way if they change together with the edited one.
    if (mode === 'onlyMe') return occurrences[0]
    return occurrences.find(({ makesWay }) => !makesWay)
  }

  /** Whether a series will get an occurrence on this date that isn't stored yet. */
  const hasUpcomingDate = (entry: SeriesEntry<Times>, date: Day): boolean =>
    entry.nextDay !== null && date >= entry.nextDay && seriesDates(rulesOf(entry), date, date).length > 0

  /** Returns the later occurrences that change with this one. `since` limits how many are loaded. */
  function laterOccurrences(db: Database, occurrence: Row, since?: Day): Occurrence[] {
    const series = readSeries(db, occurrence.taskID, since)
    return laterThan({ ...occurrence, moment: momentOf(occurrence) }, series.occurrences)
  }

  /**
   * Returns the `eventID` of the next occurrence that changes with this one. Notifications refer to it if the edited one
   * has ended.
   */
  function findNextOccurrence(db: Database, occurrence: Row): number | undefined {
    const upcoming = laterOccurrences(db, occurrence, today() - 1).find(({ moment }) => moment > unixNow())
    return upcoming?.eventID
  }

  /** Ends a series before this occurrence, but keeps all occurrences. */
  function endBefore(db: Database, occurrence: Row) {
    const rules = cutRulesAfter(rulesOf(occurrence), occurrence.planned - 1)
    db.update(kind.entries, occurrence.taskID, { nextDay: null, ...columnsOf(rules) })
  }

  return { start, change, findNextOccurrence, endBefore, remove, removeDays, requireFreeDay, addDueOccurrences }
}
