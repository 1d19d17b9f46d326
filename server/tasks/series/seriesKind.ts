import type { Series } from '../../../api/time/repeats.ts'
import type { Database } from '../../core/data/database.ts'
import type { Day } from '../../core/time/localTime.ts'
import type { AttachmentRow } from '../../entries/files/attachments.ts'
import type { Occurrence, SeriesOccurrence, StoredSeries } from './planSeries.ts'
import type { RuleColumns } from './rule.ts'

/** An occurrence with the repeat rule of its series. */
export interface OccurrenceWithRule extends SeriesOccurrence, RuleColumns {
  isTemplate: 0 | 1
  deadline?: number
  begins?: number
  /** JSON: settings that are part of the version. */
  options: string
}

/** An occurrence before an edit, with its files. */
export type PreviousOccurrence<Row> = Row & { files: AttachmentRow[] }

export type LaterOccurrence = Occurrence & { options: string }

/** The content of an occurrence, as a row of `taskVersions` or `appointmentVersions`. */
export type VersionRow<Row> = Row & { ID: number }

/** The values that a user has entered in the form of a task or appointment. */
export type SeriesInput<Times> = Times & { title: string; series: Series }

/** A task or appointment with the content for its next occurrences. */
export type SeriesEntry<Times> = Times &
  RuleColumns & {
    ID: number
    versionID: number
    quorlID: number
    isTemplate: 0 | 1
    title: string
    timezone: string
    nextDay: Day | null
  }

/** The tables that store the series of tasks or appointments, and how far ahead occurrences are stored. */
export interface SeriesTables extends Pick<StoredSeries, 'horizon' | 'maxPastDays'> {
  name: 'task' | 'calendar'
  entries: 'tasks' | 'appointments'
  versions: 'taskVersions' | 'appointmentVersions'
  days: 'taskDays' | 'appointmentDays'
  /** The column with the time at which an occurrence is due or begins. */
  moment: 'deadline' | 'begins'
  /** SQL condition: see `Occurrence.isOpen`. */
  isOpen: string
  /** SQL condition: see `Occurrence.isFixed`. */
  isFixed: string
  /** SQL condition: users have commented on the occurrence or answered, so no other one may take its date. */
  hasResponses: string
}

/** The types in which tasks and appointments differ. */
export interface SeriesTypes {
  /** An occurrence with its content. */
  row: OccurrenceWithRule
  /** Times of day in the hotel. */
  times: object
  /** The columns of an occurrence with its Unix times. */
  moments: object
}

/** The differences between tasks and appointments, for the code that they share. */
export interface SeriesKind<Types extends SeriesTypes> extends SeriesTables {
  momentsOn(date: Day, times: Types['times'], timezone: string): Types['moments']
  /** Returns the time of day of an occurrence, which may have been changed for it alone. */
  timesOf(version: Types['row'], moment: number, timezone: string): Types['times']
  /** Start and end for the error message if two occurrences collide. */
  span(occurrence: Types['times'] & Types['moments']): { start: number; end: number }
  addDays(
    db: Database,
    entry: SeriesEntry<Types['times']>,
    occurrences: (Omit<SeriesOccurrence, 'eventID' | 'taskID'> & Types['moments'])[],
  ): void
  /**
   * Stores the data that the next occurrences need besides the version, such as files. With `before`, only stores what
   * has changed since.
   */
  prepareNext?(
    db: Database,
    occurrence: Types['row'],
    times: Types['times'],
    before?: PreviousOccurrence<Types['row']>,
  ): void
  /**
   * Creates a version for a later occurrence: `previousVersion`, merged with the changes that a user has made to `edited`
   * since `before`. `allVersions` are those of all occurrences that may change. Returns the ID of the version.
   */
  mergeVersion(
    db: Database,
    previousVersion: VersionRow<Types['row']>,
    edited: Types['row'],
    before: PreviousOccurrence<Types['row']>,
    allVersions: VersionRow<Types['row']>[],
  ): number
  /**
   * Applies changes outside of the version, such as files and recipients, to later occurrences. `later` has their state
   * before the change, with the options of their version.
   */
  applyToLater?(
    db: Database,
    occurrence: Types['row'],
    before: PreviousOccurrence<Types['row']>,
    later: LaterOccurrence[],
  ): void
}
