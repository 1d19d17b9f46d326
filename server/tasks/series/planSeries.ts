import type { Series } from '../../../api/time/repeats.ts'
import type { Day } from '../../core/time/localTime.ts'
import { continueSeries, mapDates } from './continueSeries.ts'
import { freeDayID } from './dayIDs.ts'
import { lastOf, requireEnd, seriesDates, type Rules } from './rule.ts'
import type { SeriesOccurrence } from './seriesKind.ts'

/*
 * Decides what happens to a series: these functions only calculate, and `series.ts` stores the result.
 *
 * A series has a list of repeat rules, one after the other, which define its dates. Each date gets an occurrence, which
 * is stored some time ahead. The content of an occurrence is a version, which it may share with others.
 *
 * | A user edits                               | Effect on the other occurrences of the series              |
 * | ------------------------------------------ | ---------------------------------------------------------- |
 * | one occurrence                             | none, and it keeps its date in the series if it is moved   |
 * | it and all later ones: content or time     | later ones take over only what was changed (`mergeChange`) |
 * | it and all later ones: rhythm, date or end | the dates of the series change from here on:               |
 * | - an occurrence has a new date             | it moves there, unless it is fixed                         |
 * | - an occurrence has none                   | it is deleted, unless it is fixed                          |
 * | - a new date has no occurrence             | it gets one                                                |
 *
 * - Earlier occurrences never change.
 * - A date whose occurrence was deleted stays empty.
 * - A new occurrence gets the content that applied on its date, with the changes.
 * - An occurrence keeps its ID when it moves, and so its comments and answers.
 * - One occurrence too many is better than a missing one. So an occurrence that was deleted, completed or started only
 *   fills a new date in the same week or month.
 */

/** An occurrence, as far as the series needs it. */
export interface Occurrence extends Omit<SeriesOccurrence, 'taskID'> {
  /** The actual date. 0 without a deadline. */
  date: Day
  /** When the occurrence is due or begins, in Unix seconds. 0 without a deadline. */
  moment: number
  /** Whether it changes together with an earlier one. Tasks don't any more once they are done. */
  isOpen: 0 | 1
  /** Whether it stays if its date is removed from the series: the task was started, or the appointment has begun. */
  isFixed: 0 | 1
}

/** A series before a change. */
export interface StoredSeries {
  isTemplate: 0 | 1
  rules: Rules
  /** The first date whose occurrence isn't stored yet. Null if there is none. */
  nextDay: Day | null
  /** The content of the next occurrences. */
  versionID: number
  /** All occurrences in the order of time. `planNext()` only needs those since the first date that it may add. */
  occurrences: Occurrence[]
  today: Day
  /** Returns the date up to which occurrences are stored now. */
  horizon(today: Day, firstDay: Day): Day
  /** If a series began in the past, only occurrences of the last `maxPastDays` days are created. */
  maxPastDays: number
}

interface NextOccurrences {
  /** New occurrences. Those with `like` get the new content of that occurrence, the others that of the series. */
  added: { dayID: number; planned: Day; like?: Occurrence }[]
  nextDay: Day | null
}

/** Everything that changes in a series. */
export interface SeriesPlan extends NextOccurrences {
  rules: Rules
  /** The new date of the edited occurrence in the series. */
  planned: Day
  /** Later occurrences with their new dates. They also get the new content and time of day. */
  changed: { occurrence: Occurrence; planned: Day; date: Day }[]
  deleted: Occurrence[]
  /** The new content of the series: that of the edited occurrence, or the previous one with the same changes. */
  content: 'edited' | 'merged' | 'unchanged'
}

/**
 * Returns the later occurrences that change together with this one. If this one has no deadline, its date in the series
 * decides which ones are later.
 */
export const laterThan = (
  { eventID, moment, planned }: Pick<Occurrence, 'eventID' | 'moment' | 'planned'>,
  occurrences: Occurrence[],
): Occurrence[] =>
  occurrences.filter(other => {
    const isLater = moment ? other.moment > moment : other.moment && other.planned > planned
    return isLater && other.isOpen && other.eventID !== eventID
  })

/** Begins a series with its first occurrence. Templates only store the rule. */
export function planStart(series: StoredSeries, first: Occurrence, requested: Series): SeriesPlan {
  requireEnd(requested)
  const { firstDay } = requested
  const planned = firstDay || first.planned
  const started = { ...series, rules: [requested], occurrences: [{ ...first, planned, date: firstDay }] }
  const next = series.isTemplate ? { added: [], nextDay: null } : planNext(started, firstDay + 1)
  return { rules: started.rules, planned, changed: [], deleted: [], content: 'edited', ...next }
}

/**
 * Applies an edit of one occurrence to all later ones. `edited` is the occurrence before the edit, and `requested` the
 * repeat rule that the form sends.
 */
export function planEdit(series: StoredSeries, edited: Occurrence, requested: Series): SeriesPlan {
  const { occurrences, versionID, nextDay } = series
  const later = laterThan(edited, occurrences)
  const change = (occurrence: Occurrence, planned: Day) => {
    // An occurrence that was moved on its own keeps its date, unless the edited occurrence is on that date now.
    const keepsDate = planned === occurrence.planned ? occurrence.date !== requested.firstDay : occurrence.isFixed
    return { occurrence, planned, date: keepsDate ? occurrence.date : planned }
  }
  // If the series had ended, and no occurrence has its regular content any more, new ones are like the edited one.
  const isContentInUse = nextDay !== null || occurrences.some(occurrence => occurrence.versionID === versionID)
  const content = isContentInUse ? 'merged' : 'edited'
  const regularID = isContentInUse ? versionID : edited.versionID
  const continuation = continueSeries(series.rules, edited, requested)
  if (!continuation) {
    const changed = later.map(occurrence => change(occurrence, occurrence.planned))
    return { rules: series.rules, planned: edited.planned, changed, deleted: [], added: [], nextDay, content }
  }

  const { rules, planned } = continuation
  const moving = new Set(later.filter(({ isFixed }) => !isFixed).map(occurrence => occurrence.planned))
  const newDates = mapDates(datesWithOccurrence(series, edited.planned, later), moving, continuation)
  const remains = (occurrence: Occurrence) => newDates.has(occurrence.planned) || occurrence.isFixed
  const deleted = later.filter(occurrence => !remains(occurrence))
  const changed = later
    .filter(remains)
    .map(occurrence => change(occurrence, newDates.get(occurrence.planned) ?? occurrence.planned))
  if (requested.type === 'noRepeat') {
    const isAlone = occurrences.length === deleted.length + 1
    if (isAlone) return { ...planStart(series, edited, requested), deleted }
    return { rules, planned, changed, deleted, added: [], nextDay: null, content: 'unchanged' }
  }

  const renewed = { ...edited, planned, date: requested.firstDay }
  const moved = changed.map(({ occurrence, ...dates }) => ({ ...occurrence, ...dates }))
  const replaced = new Set([edited, ...later])
  const remaining = [...occurrences.filter(occurrence => !replaced.has(occurrence)), renewed, ...moved]
  const next = planNext({ ...series, rules, occurrences: remaining }, planned + 1, new Set(newDates.values()))
  const added = withModels(next.added, occurrences, [edited, ...later], regularID)
  return { rules, planned, changed, deleted, content, ...next, added }
}

/**
 * Adds to new occurrences which existing one they are `like`. The models are the occurrences that are changing, and those
 * with the regular content. The last model before the new occurrence counts, or else the first one. It may be deleted
 * now. After all models, or if this one has the regular content, the content of the series applies.
 */
function withModels(
  added: NextOccurrences['added'],
  occurrences: Occurrence[],
  changing: Occurrence[],
  regularID: number,
) {
  // Ignore the content of an occurrence that was edited on its own, which no other has, and that of completed ones, which
  // may be outdated. The regular content always counts.
  const byVersion = Map.groupBy(occurrences, ({ versionID }) => versionID)
  const shared = changing.filter(({ versionID }) => byVersion.get(versionID)!.length > 1)
  const models = [...shared, ...(byVersion.get(regularID) ?? [])].sort((a, b) => a.planned - b.planned)
  return added.map(occurrence => {
    const like = models.findLast(({ planned }) => planned < occurrence.planned) ?? models[0]
    return like === models.at(-1) || like?.versionID === regularID ? occurrence : { ...occurrence, like }
  })
}

/** Returns the later dates that have ever had an occurrence, even if it was deleted, completed early or moved. */
function datesWithOccurrence({ rules, nextDay }: StoredSeries, planned: Day, later: Occurrence[]): Set<Day> {
  const lastCreated = nextDay === null ? lastOf(rules).lastDay! : nextDay - 1
  return new Set([...later.map(occurrence => occurrence.planned), ...seriesDates(rules, planned + 1, lastCreated)])
}

/**
 * Returns the occurrences that a series should get now, beginning with the date `from`. Dates in `skippedDates` have an
 * occurrence, or had one.
 */
export function planNext(series: StoredSeries, from: Day, skippedDates = new Set<Day>()): NextOccurrences {
  const { rules, occurrences, today, horizon, maxPastDays } = series
  const until = horizon(today, lastOf(rules).firstDay)
  const usedDayIDs = new Set(occurrences.map(({ dayID }) => dayID))
  const takenDates = new Set([...skippedDates, ...occurrences.flatMap(({ planned, date }) => [planned, date])])
  const added = seriesDates(rules, Math.max(from, today - maxPastDays), until)
    .filter(date => !takenDates.has(date))
    .map(date => ({ dayID: freeDayID(date, usedDayIDs), planned: date }))
  const nextDates = seriesDates(rules, Math.max(from, until + 1), Infinity, skippedDates.size + 1)
  return { added, nextDay: nextDates.find(date => !skippedDates.has(date)) ?? null }
}
