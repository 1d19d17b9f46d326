import { isDeepStrictEqual } from 'node:util'
import type { EditMode } from '../../../api/tasks/taskEditing.ts'
import type { Database } from '../../core/data/database.ts'
import { localTime } from '../../core/time/localTime.ts'
import { addOccurrences, type Content } from './addOccurrences.ts'
import { planEdit, planStart, type Occurrence, type SeriesPlan } from './planSeries.ts'
import { removeDays } from './removeOccurrences.ts'
import { columnsOf, lastOf } from './rule.ts'
import { dateOfMoment, momentOf, readSeries, repeats } from './series.ts'
import type {
  OccurrenceWithRule,
  PreviousOccurrence,
  SeriesEntry,
  SeriesInput,
  SeriesKind,
  SeriesTables,
  SeriesTypes,
  VersionRow,
} from './seriesKind.ts'

/*
 * Stores what an edit of one occurrence changes in its series. `planSeries.ts` decides which occurrences are changed,
 * added and deleted. Call these functions inside a transaction.
 */

/** An occurrence before and after an edit, and the input of the form. */
interface OccurrenceEdit<Types extends SeriesTypes> {
  before: PreviousOccurrence<Types['row']>
  after: Types['row']
  input: SeriesInput<Types['times']>
}

/** An edit of one occurrence, and its effect on the series. */
interface SeriesEdit<Types extends SeriesTypes> extends OccurrenceEdit<Types> {
  /** The series before the edit. */
  series: SeriesEntry<Types['times']>
  plan: SeriesPlan
  /** Whether the edit changes the time of day. If not, each of the other occurrences keeps its own. */
  changesTime: boolean
}

/** The versions that an edit replaces, by their ID, with the IDs of the new ones. */
type ReplacedVersions<Row> = Map<number, { previous: Row; newID: number }>

/** Stores the repeat rule of a new task or appointment, and adds the occurrences after the first one. */
export function startSeries<Types extends SeriesTypes>(
  db: Database,
  kind: SeriesKind<Types>,
  first: Types['row'],
  input: SeriesInput<Types['times']>,
) {
  const series = readSeries<Types['times']>(db, kind, first.taskID)
  const plan = planStart(series, series.occurrences[0]!, input.series)
  const before = { ...first, files: [] }
  storeEdit(db, kind, { before, after: first, input, series, plan, changesTime: false })
}

/** Applies an edit of one occurrence to the others. */
export function changeSeries<Types extends SeriesTypes>(
  db: Database,
  kind: SeriesKind<Types>,
  edit: OccurrenceEdit<Types>,
  mode: EditMode,
) {
  const { before, input } = edit
  if (repeats(before) && mode === 'onlyMe') return
  const series = readSeriesBefore<Types['times']>(db, kind, before)
  const previous = series.occurrences.find(({ eventID }) => eventID === before.eventID)!
  const createPlan = repeats(before) ? planEdit : planStart
  const plan = createPlan(series, previous, input.series)
  const changesTime = !isAtTime(kind, before, input, series.timezone)
  storeEdit(db, kind, { ...edit, series, plan, changesTime })
}

/** Returns a series as it was before one of its occurrences was edited. */
function readSeriesBefore<Times>(db: Database, kind: SeriesTables, before: OccurrenceWithRule) {
  const series = readSeries<Times>(db, kind, before.taskID)
  const { eventID, versionID } = before
  const moment = momentOf(kind, before)
  const date = dateOfMoment(moment, series.timezone)
  const occurrences = series.occurrences.map(occurrence =>
    occurrence.eventID === eventID ? { ...occurrence, versionID, moment, date } : occurrence,
  )
  return { ...series, occurrences }
}

/** Whether an occurrence is at this time of day. */
function isAtTime<Types extends SeriesTypes>(
  kind: SeriesKind<Types>,
  occurrence: Types['row'],
  times: Types['times'],
  timezone: string,
): boolean {
  const { day: date } = localTime(momentOf(kind, occurrence), timezone)
  const moments = kind.momentsOn(date, times, timezone)
  return isDeepStrictEqual({ ...occurrence, ...moments }, { ...occurrence })
}

/** Stores everything that an edit changes in the series. */
function storeEdit<Types extends SeriesTypes>(db: Database, kind: SeriesKind<Types>, edit: SeriesEdit<Types>) {
  const { series, plan, after } = edit
  const versions = replaceVersions(db, kind, edit)
  db.update(kind.days, after.eventID, { planned: plan.planned }, 'eventID')
  changeLater(db, kind, edit, versions)
  const deletedIDs = plan.deleted.map(({ dayID }) => dayID)
  removeDays(db, kind, series.ID, deletedIDs)
  db.update(kind.entries, series.ID, { ...columnsOf(plan.rules), nextDay: plan.nextDay })
  if (plan.content === 'unchanged') return

  const nextContent = nextContentOf(edit, versions)
  storeNextContent(db, kind, edit, nextContent)
  const added = plan.added.map(({ dayID, planned, model }) => {
    const content = model ? mergedContentOf(kind, edit, versions, model) : nextContent
    return { dayID, planned, ...content }
  })
  addOccurrences(db, kind, series, added)
}

/**
 * Applies an edit to the content of the other occurrences, and stores it in new versions. Occurrences that shared a
 * version still do.
 */
function replaceVersions<Types extends SeriesTypes>(
  db: Database,
  kind: SeriesKind<Types>,
  { series, plan, before, after }: SeriesEdit<Types>,
): ReplacedVersions<Types['row']> {
  const later = plan.changed.map(({ occurrence }) => occurrence)
  const storedVersions = readVersions<Types['row']>(db, kind, [series, ...later, ...plan.deleted])
  const seriesContent = plan.content === 'merged' ? [series] : []
  const models = plan.added.map(({ model }) => model).filter(model => model !== undefined)

  const versions: ReplacedVersions<Types['row']> = new Map()
  versions.set(before.versionID, { previous: before, newID: after.versionID })
  for (const { versionID } of [...later, ...seriesContent, ...models]) {
    if (versions.has(versionID)) continue
    const previous = storedVersions.find(({ ID }) => ID === versionID)!
    versions.set(versionID, { previous, newID: kind.mergeVersion(db, previous, after, before, storedVersions) })
  }
  return versions
}

const readVersions = <Row>(db: Database, kind: SeriesTables, occurrences: { versionID: number }[]) =>
  db.all<VersionRow<Row>>(
    `SELECT * FROM ${kind.versions} WHERE ID IN (SELECT value FROM json_each(?))`,
    JSON.stringify(occurrences.map(({ versionID }) => versionID)),
  )

/** Returns the content of an existing occurrence, with the changes of the edit. */
function mergedContentOf<Types extends SeriesTypes>(
  kind: SeriesKind<Types>,
  { input, series, changesTime }: SeriesEdit<Types>,
  versions: ReplacedVersions<Types['row']>,
  { versionID, moment }: Occurrence,
): Content<Types['times']> {
  const { previous, newID } = versions.get(versionID)!
  if (changesTime) return { versionID: newID, times: input }
  return { versionID: newID, times: kind.timesOf(previous, moment, series.timezone) }
}

/** Returns the content that the next occurrences of the series get after an edit. */
function nextContentOf<Types extends SeriesTypes>(
  { after, input, series, plan, changesTime }: SeriesEdit<Types>,
  versions: ReplacedVersions<Types['row']>,
): Content<Types['times']> {
  if (plan.content === 'edited') return { versionID: after.versionID, times: input }
  const { newID } = versions.get(series.versionID)!
  return { versionID: newID, times: changesTime ? input : series }
}

/** Stores the new content and dates of later occurrences. */
function changeLater<Types extends SeriesTypes>(
  db: Database,
  kind: SeriesKind<Types>,
  edit: SeriesEdit<Types>,
  versions: ReplacedVersions<Types['row']>,
) {
  const { series, plan, before, after, changesTime } = edit
  for (const { occurrence, planned, date } of plan.changed) {
    const { versionID, times } = mergedContentOf(kind, edit, versions, occurrence)
    const isMoved = changesTime || date !== occurrence.date
    const moments = isMoved ? kind.momentsOn(date, times, series.timezone) : undefined
    db.update(kind.days, occurrence.eventID, { versionID, planned, ...moments }, 'eventID')
  }
  const previousOccurrences = plan.changed.map(({ occurrence }) => {
    const { options } = versions.get(occurrence.versionID)!.previous
    return { ...occurrence, options }
  })
  kind.applyToLater?.(db, after, before, previousOccurrences)
}

/** Stores the content that the next occurrences of the series get. */
function storeNextContent<Types extends SeriesTypes>(
  db: Database,
  kind: SeriesKind<Types>,
  { series, plan, before, after }: SeriesEdit<Types>,
  { versionID, times }: Content<Types['times']>,
) {
  db.update(kind.entries, series.ID, { versionID })
  const willRepeat = repeats({ repeatType: lastOf(plan.rules).type, isTemplate: series.isTemplate })
  if (!willRepeat) return
  kind.prepareNext?.(db, { ...after, versionID }, times, plan.content === 'merged' ? before : undefined)
}
