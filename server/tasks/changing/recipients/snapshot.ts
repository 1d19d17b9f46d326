import {
  activeRecipientsOf,
  taskStateOf,
  isOpen,
  type Recipient,
  type TaskProgress,
} from '../../../../api/tasks/taskStates.ts'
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
  const responsible = responsibleUsers(db, occurrence)
  const common = {
    occurrence,
    responsible,
    observers: observersOf(db, occurrence),
    includesLater,
    later: includesLater ? recipientsLater(db, occurrence) : [],
  }
  const progress = taskProgress(occurrence, recipientsOf(db, [occurrence.eventID]))
  if (progress.inDispatch) {
    const dispatchers = dispatchersOf(db, occurrence)
    const duties = new Map(dispatchers.map(userID => [userID, 'dispatch' as const]))
    return { ...common, people: dispatchers, participants: dispatchers, duties }
  }
  return {
    ...common,
    people: activeRecipientsOf(progress).map(recipient => recipient.userID),
    participants: participantsOf(progress),
    duties: dutiesOf(progress, responsible),
  }
}

/** Whether one recipient has done the task for all. */
const isDoneForAll = (progress: TaskProgress): boolean =>
  progress.finishType === 'one' && ['inEvaluation', 'done'].includes(taskStateOf(progress))

/** Returns the recipients who are still involved. See `TaskSnapshot.participants`. */
function participantsOf(progress: TaskProgress): number[] {
  let participants = activeRecipientsOf(progress)
  if (isDoneForAll(progress)) {
    // The others are no longer involved, except those who had started the task, too.
    const hasStarted = ({ state }: Recipient) =>
      state === 'inProcess' || (progress.needsAcception && state === 'inProgress')
    participants = participants.filter(recipient => !isOpen(recipient) || hasStarted(recipient))
  }
  return participants.map(recipient => recipient.userID)
}

/** Returns who has to do the task, and who has to evaluate a result. */
function dutiesOf(progress: TaskProgress, responsible: number[]): Map<number, Duty> {
  const duties = new Map<number, Duty>()
  const recipients = activeRecipientsOf(progress)
  if (recipients.some(recipient => recipient.state === 'inEvaluation')) {
    for (const userID of responsible) duties.set(userID, 'evaluate')
  }
  if (isDoneForAll(progress)) return duties

  const isTaken = createTakenCheck(progress)
  const doers = recipients.filter(recipient => isOpen(recipient) && !isTaken(recipient))
  // A user with both duties first has to do the task.
  for (const { userID } of doers) duties.set(userID, 'do')
  return duties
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
