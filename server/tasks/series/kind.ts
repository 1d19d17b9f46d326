import type { Series } from '../../../api/time/repeats.ts'
import type { Database } from '../../core/data/database.ts'
import type { Day } from '../../core/time/localTime.ts'
import type { AttachmentRow } from '../../entries/files/attachments.ts'
import type { RuleColumns } from './rule.ts'

export interface SeriesDay {
  eventID: number
  versionID: number
  taskID: number
  dayID: number
  /** The date that it stands for in the series, wherever somebody has moved it. */
  planned: Day
}

/** A day with what it says. */
export interface FullDay extends SeriesDay, RuleColumns {
  isTemplate: 0 | 1
  deadline?: number
  begins?: number
}

/** A day as it was before somebody changed it, with its files. */
export type Former<Row> = Row & { files: AttachmentRow[] }

/** A day that changes with an earlier one. */
export interface LaterDay extends SeriesDay {
  /** When it begins or is due. */
  moment: number
  /** What its version said. */
  options: string
}

/** What a day says, without the day. */
export type VersionRow<Row> = Row & { ID: number }

/** What a form says. */
export type Wish<Times> = Times & { title: string; series: Series }

/** An entry with what its next days will say. */
export type Entry<Times> = Times &
  RuleColumns & {
    ID: number
    versionID: number
    quorlID: number
    isTemplate: 0 | 1
    title: string
    timezone: string
    nextDay: Day | null
  }

/**
 * What tasks and appointments have of their own. `Times` tell when on its date something is, by the clocks of the hotel;
 * `Moments` are the columns of a day that say the same for everybody.
 */
export interface SeriesKind<Times, Moments, Row extends FullDay> {
  name: 'task' | 'calendar'
  entries: 'tasks' | 'appointments'
  versions: 'taskVersions' | 'appointmentVersions'
  days: 'taskDays' | 'appointmentDays'
  /** The column that says when a day begins or is due. */
  moment: 'deadline' | 'begins'
  /** SQL that tells whether a day still changes with an earlier one, and goes with it. */
  isOpen: string
  /** Up to this date, days are stored by now. */
  horizon(today: Day, firstDay: Day): Day
  /** Days that are longer over than this are not made up for, whenever the series is said to have begun. */
  behind: number
  momentsOn(date: Day, times: Times, timezone: string): Moments
  /** When on its date a later day is, also where that was changed in it alone. */
  timesOf(db: Database, day: Pick<LaterDay, 'versionID' | 'moment'>, timezone: string): Times
  /** How people are told of them. */
  span(day: Times & Moments): { start: number; end: number }
  addDays(db: Database, entry: Entry<Times>, days: (Omit<SeriesDay, 'eventID' | 'taskID'> & Moments)[]): void
  /** Keeps what days to come will need beside the version. With `before` only what has changed since. */
  prepare?(db: Database, day: Row, times: Times, before?: Former<Row>): void
  /** Makes a version of another one, in which the same has changed as in this day. `all` are what the others said. */
  renew(db: Database, own: VersionRow<Row>, day: Row, before: Former<Row>, all: VersionRow<Row>[]): number
  /** Changes in later days what this one has beside its version. They come as they were before. */
  follow?(db: Database, day: Row, before: Former<Row>, later: LaterDay[]): void
  /**
   * Whether somebody is at work on a day: then it stays, also where the rule has no date for it any more. Where nothing is
   * worked on, days to come move along with the one that was changed.
   */
  wasBegun?(db: Database, day: SeriesDay): boolean
  /** Whether people have written or said something there, so that no other day takes its place. */
  isHeld(db: Database, day: SeriesDay): boolean
}
