import type { Series } from '../../../api/time/repeats.ts'
import type { Day } from '../../core/time/localTime.ts'
import { continueSeries, mapDates, type Continuation } from './continueSeries.ts'
import { freeDayID } from './dayIDs.ts'
import { lastOf, requireEnd, seriesDates, type Rules } from './rule.ts'

/*
 * Decides what happens to a series: these functions only calculate, and `changeSeries.ts` stores the result.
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

export interface SeriesOccurrence {
  eventID: number
  versionID: number
  taskID: number
  dayID: number
  /** The date of the occurrence in its series, even if it was moved to another date. Days since 1970. */
  planned: Day
}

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

interface NewOccurrence {
  dayID: number
  planned: Day
  /** The existing occurrence whose new content this one gets. Without a model, it gets the content of the series. */
  model?: Occurrence
}

interface NextOccurrences {
  added: NewOccurrence[]
  nextDay: Day | null
}

/** A later occurrence with its new dates. It also gets the new content and time of day. */
interface ChangedOccurrence {
  occurrence: Occurrence
  planned: Day
  date: Day
}

/** Everything that changes in a series. */
export interface SeriesPlan extends NextOccurrences {
  rules: Rules
  /** The new date of the edited occurrence in the series. */
  planned: Day
  changed: ChangedOccurrence[]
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
    if (!other.isOpen || other.eventID === eventID) return false
    if (moment) return other.moment > moment
    return other.moment !== 0 && other.planned > planned
  })

/** Begins a series with its first occurrence. Templates only store the rule. */
export function planStart(series: StoredSeries, first: Occurrence, requested: Series): SeriesPlan {
  requireEnd(requested)
  const rules = [requested]
  const { firstDay } = requested
  const planned = firstDay || first.planned
  const plan: SeriesPlan = { rules, planned, changed: [], deleted: [], content: 'edited', added: [], nextDay: null }
  if (series.isTemplate) return plan

  const occurrences = [{ ...first, planned, date: firstDay }]
  return { ...plan, ...planNext({ ...series, rules, occurrences }, firstDay + 1) }
}

/**
 * Applies an edit of one occurrence to all later ones. `edited` is the occurrence before the edit, and `requested` the
 * repeat rule that the form sends.
 */
export function planEdit(series: StoredSeries, edited: Occurrence, requested: Series): SeriesPlan {
  const { occurrences, nextDay } = series
  const later = laterThan(edited, occurrences)
  const content = isContentInUse(series) ? 'merged' : 'edited'
  const continuation = continueSeries(series.rules, edited, requested)
  if (!continuation) {
    const changed = later.map(occurrence => changedOccurrence(occurrence, occurrence.planned, requested))
    return { rules: series.rules, planned: edited.planned, changed, deleted: [], added: [], nextDay, content }
  }

  const { rules, planned } = continuation
  const newDates = newDatesOf(series, edited, later, continuation)
  const remains = (occurrence: Occurrence) => occurrence.isFixed || newDates.has(occurrence.planned)
  const deleted = later.filter(occurrence => !remains(occurrence))
  const changed = later
    .filter(remains)
    .map(occurrence => changedOccurrence(occurrence, newDates.get(occurrence.planned) ?? occurrence.planned, requested))
  if (requested.type === 'noRepeat') {
    const isOnlyOneLeft = occurrences.length === deleted.length + 1
    if (isOnlyOneLeft) return { ...planStart(series, edited, requested), deleted }
    return { rules, planned, changed, deleted, added: [], nextDay: null, content: 'unchanged' }
  }

  const replacedIDs = new Set([edited, ...later].map(({ eventID }) => eventID))
  const remaining = [
    ...occurrences.filter(({ eventID }) => !replacedIDs.has(eventID)),
    { ...edited, planned, date: requested.firstDay },
    ...changed.map(({ occurrence, ...dates }) => ({ ...occurrence, ...dates })),
  ]
  const next = planNext({ ...series, rules, occurrences: remaining }, planned + 1, new Set(newDates.values()))
  const regularVersionID = content === 'merged' ? series.versionID : edited.versionID
  const added = withModels(next.added, occurrences, [edited, ...later], regularVersionID)
  return { rules, planned, changed, deleted, added, nextDay: next.nextDay, content }
}

/**
 * Whether the series or one of its occurrences still needs the regular content. If the series has ended and all have
 * other content, new occurrences are like the edited one.
 */
const isContentInUse = ({ nextDay, occurrences, versionID }: StoredSeries): boolean =>
  nextDay !== null || occurrences.some(occurrence => occurrence.versionID === versionID)

/** Returns an occurrence with its new dates. `planned` is its new date in the series. */
function changedOccurrence(occurrence: Occurrence, planned: Day, requested: Series): ChangedOccurrence {
  // An occurrence that was moved alone keeps its date, unless the edited occurrence is on that date now.
  const keepsDate = planned === occurrence.planned ? occurrence.date !== requested.firstDay : occurrence.isFixed
  return { occurrence, planned, date: keepsDate ? occurrence.date : planned }
}

/** Returns the new dates of later occurrences in the series, by their previous ones. */
function newDatesOf(series: StoredSeries, edited: Occurrence, later: Occurrence[], continuation: Continuation) {
  const movableOccurrences = later.filter(({ isFixed }) => !isFixed)
  const movableDates = new Set(movableOccurrences.map(({ planned }) => planned))
  return mapDates(datesWithOccurrence(series, edited.planned, later), movableDates, continuation)
}

/** Returns the later dates that have ever had an occurrence, even if it was deleted, completed early or moved. */
function datesWithOccurrence({ rules, nextDay }: StoredSeries, planned: Day, later: Occurrence[]): Set<Day> {
  const lastCreated = nextDay === null ? lastOf(rules).lastDay! : nextDay - 1
  return new Set([...later.map(occurrence => occurrence.planned), ...seriesDates(rules, planned + 1, lastCreated)])
}

/**
 * Chooses the models of new occurrences, so that each gets the content that applied on its date. Models are the
 * occurrences that are `changing`, even if they are deleted now, and those with the regular content of the series. The
 * last model before the new occurrence counts, or else the first one.
 */
function withModels(
  added: NewOccurrence[],
  occurrences: Occurrence[],
  changing: Occurrence[],
  regularVersionID: number,
): NewOccurrence[] {
  const byVersion = Map.groupBy(occurrences, ({ versionID }) => versionID)
  // If no other occurrence has the same content, it was edited alone, so it is no model. Completed occurrences aren't
  // either, since their content may be outdated. The regular content always counts.
  const withSharedContent = changing.filter(({ versionID }) => byVersion.get(versionID)!.length > 1)
  const withRegularContent = byVersion.get(regularVersionID) ?? []
  const models = [...withSharedContent, ...withRegularContent].sort((a, b) => a.planned - b.planned)
  return added.map(occurrence => {
    const model = models.findLast(({ planned }) => planned < occurrence.planned) ?? models[0]
    // After the last model, the content of the series applies.
    if (model === models.at(-1) || model?.versionID === regularVersionID) return occurrence
    return { ...occurrence, model }
  })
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

  // Among one more date than there are to skip, at least one is free.
  const nextDates = seriesDates(rules, Math.max(from, until + 1), Infinity, skippedDates.size + 1)
  const nextDay = nextDates.find(date => !skippedDates.has(date)) ?? null
  return { added, nextDay }
}
