import { activeRecipientsOf, taskStateOf, isOpen, type Recipient } from '../../../../api/tasks/taskStates.ts'
import type { Database } from '../../../core/data/database.ts'
import { createTakenCheck } from '../../actions.ts'
import { dispatchersOf, responsibleUsers } from '../../people.ts'
import { readOccurrences, recipientsOf, taskProgress, type OccurrenceRow } from '../../rows.ts'
import { hasLaterOccurrences } from '../../series/series.ts'

/** What a user has to do with a task: choose who does it, do it, or evaluate a result. */
export type Duty = 'dispatch' | 'do' | 'evaluate'

/** An occurrence of a task at one moment, with everybody whom it concerns. */
export interface TaskSnapshot {
  occurrence: OccurrenceRow
  /** The creator or, if they have left the hotel, its administrators. */
  responsible: number[]
  observers: number[]
  /** The dispatchers until the task is dispatched, and then its recipients. */
  people: number[]
  /** Those of `people` who are still involved: if one recipient has done the task for all, the others aren't. */
  participants: number[]
  duties: Map<number, Duty>
  /** Whether all later occurrences change with this one. */
  includesLater: boolean
  /** Recipients who have to do any of the later occurrences. */
  later: number[]
}

/** An occurrence before and after a change. Without `before`, it is new to everybody. */
export interface TaskChange {
  before?: TaskSnapshot
  after: TaskSnapshot
}

/** Loads whom an occurrence concerns. `withLater` is set if the later occurrences of its series change with it. */
export function takeSnapshot(db: Database, occurrence: OccurrenceRow, withLater = false): TaskSnapshot {
  const includesLater = withLater && hasLaterOccurrences(occurrence)
  const common = {
    occurrence,
    responsible: responsibleUsers(db, occurrence),
    observers: observersOf(db, occurrence),
    includesLater,
    later: includesLater ? recipientsLater(db, occurrence) : [],
  }
  const progress = taskProgress(occurrence, recipientsOf(db, [occurrence.eventID]))
  if (progress.inDispatch) {
    const people = dispatchersOf(db, occurrence)
    return { ...common, people, participants: people, duties: new Map(people.map(person => [person, 'dispatch'])) }
  }
  const active = activeRecipientsOf(progress)
  // If one recipient has done the task for all, the others are no longer involved, except those who had started it,
  // too.
  const isOver = progress.finishType === 'one' && ['inEvaluation', 'done'].includes(taskStateOf(progress))
  const hasStarted = ({ state }: Recipient) =>
    state === 'inProcess' || (progress.needsAcception && state === 'inProgress')
  const participants = active.filter(recipient => !isOver || !isOpen(recipient) || hasStarted(recipient))
  const isTaken = createTakenCheck(progress)
  const doers = isOver ? [] : active.filter(recipient => isOpen(recipient) && !isTaken(recipient))
  const evaluators = active.some(recipient => recipient.state === 'inEvaluation') ? common.responsible : []
  return {
    ...common,
    people: active.map(recipient => recipient.userID),
    participants: participants.map(recipient => recipient.userID),
    duties: new Map([
      ...evaluators.map(person => [person, 'evaluate'] as const),
      ...doers.map(recipient => [recipient.userID, 'do'] as const),
    ]),
  }
}

/** Like `takeSnapshot()`, but loads the occurrence again, since it has changed. */
export const takeNewSnapshot = (db: Database, { eventID }: OccurrenceRow): TaskSnapshot =>
  takeSnapshot(db, readOccurrences(db, [eventID])[0]!)

const observersOf = (db: Database, { taskID, dayID }: OccurrenceRow): number[] =>
  db
    .all<{ userID: number }>(
      "SELECT userID FROM entryReaders WHERE kind = 'task' AND entryID = ? AND dayID = ? AND isObserver = 1",
      taskID,
      dayID,
    )
    .map(({ userID }) => userID)

/** Returns the recipients who still have to do a later occurrence of the series. */
const recipientsLater = (db: Database, { taskID, planned }: OccurrenceRow): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT DISTINCT userID FROM taskDays JOIN taskRecipients USING (eventID)
       WHERE taskID = ? AND planned > ? AND taskDays.state NOT IN ('inDispatch', 'done')
         AND taskRecipients.state NOT IN ('inactive', 'inEvaluation', 'done')`,
      taskID,
      planned,
    )
    .map(({ userID }) => userID)
