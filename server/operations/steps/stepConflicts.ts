import {
  stepOutcome,
  isStarted,
  isFinished,
  isToDo,
  availableSteps,
  type Outcome,
  type WorkStatus,
  type WorkStep,
} from '../../../api/operations/works/steps.ts'
import type { WorkFlag } from '../../../api/operations/works/records.ts'
import { canBeDoneEarly } from '../../../api/operations/works/statusTexts.ts'
import type { Database } from '../../core/data/database.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { assigneeAt } from '../works/assignWork.ts'
import { workRightsOn } from '../works/openWork.ts'
import { dayIn, todayIn } from '../works/days.ts'
import { findUnit, findWork, followUpOf, type UnitRow, type WorkRow } from '../works/rows.ts'
import { resultingRoomStatus } from '../works/writeStatus.ts'

/**
 * Decides about steps that arrive late. Devices queue them while they are offline, and a step counts from the time of
 * the tap. For example, Ben taps "Done" at 9:00, but his phone is offline until 10:00. Then it depends on what has
 * happened to the room since 9:00. The first row that applies wins:
 *
 * | Since the tap                                              | Ben's "Done"                                       |
 * | ---------------------------------------------------------- | -------------------------------------------------- |
 * | The room was finished, and is still assigned to Ben        | is ignored, without an error                       |
 * | Another user started it, finished it or marked it as clean | is rejected                                        |
 * | It was closed                                              | is rejected                                        |
 * | It became dirty again, and Ben has started it again        | is rejected                                        |
 * | It became dirty again                                      | is recorded, but the room has to be cleaned again  |
 * | It was paused, reassigned or unassigned                    | counts, and Ben has the room again                 |
 * | "Do not disturb" was set, or nothing happened              | counts                                             |
 *
 * - "Start" follows the same rules, but also counts if the room became dirty again.
 * - A step is also rejected if the device showed an outdated progress (`seen`), unless Ben was in the room last.
 * - After midnight, the rooms of the day before can only be finished if they were started. A tap from before midnight
 *   still counts.
 *
 * `readStepContext()` loads the current state, `decideOnStep()` decides, and `applyStep()` carries the step out. Taps
 * on "do not disturb" have their own rule there (`setDnd()`).
 */

/** A step that a user has tapped, and when. */
export interface StepAttempt {
  step: WorkStep
  userID: number
  time: number
  /** The status that the user's device showed when they tapped. */
  seen?: WorkStatus
}

interface Visit {
  ID: number
  newStatus: WorkStatus
  userID: number
  createTime: number
}

export interface StepContext {
  /** The work as the user left it, if others have paused or reassigned it since. */
  work: WorkRow
  previous?: WorkRow
  followUp?: WorkRow
  /**
   * The work on which the user tapped the step. For "rework" it is the inspection, while `work` is the cleaning before
   * it.
   */
  actedOn?: WorkRow
  unit: UnitRow
  /** Whether the user can take this step now. */
  isAllowed: boolean
  /** The statuses of the room and its works after the step. */
  outcome: Outcome
  /** The last change of the work that matters for this step, see `lastVisit()`. */
  last?: Visit
  /** Unix seconds at which the room last became dirty. 0 if this step wouldn't mark it as clean. */
  dirtyAgain: number
}

/**
 * Whether the day of a cleaning or inspection is over. Maintenance has no such end: it moves to the next day until it
 * is done.
 */
export const hasDayEnded = (db: Database, { flavour, day, quorlID }: WorkRow, time = unixNow()) =>
  flavour === 'housekeeping' && day < dayIn(db, quorlID, time)

/**
 * Whether a cleaning is planned for a later day and can't be done early. Done today, it would count as tomorrow's
 * cleaning, although the room will be dirty again by then.
 */
export const isFutureDay = (db: Database, { flavour, day, quorlID, flags, conditions }: WorkRow) =>
  flavour === 'housekeeping' &&
  day > todayIn(db, quorlID) &&
  !canBeDoneEarly({ flags: flags.split(',') as WorkFlag[], conditions: conditions.split(',') })

/** Whether a maintenance was missed. A user may still have done it on a device that was offline. */
export const isMissed = ({ flavour, status }: WorkRow) => flavour === 'ppm' && status === 'inactive'

/** Whether the user may take this step, whatever buttons their hotel shows. */
function canTakeStep(db: Database, work: WorkRow, { step, userID, time }: StepAttempt): boolean {
  const rights = workRightsOn(db, work, userID)
  const previous = work.previousID ? findWork(db, work.previousID) : undefined
  const stepConditions = {
    status: work.status,
    mayChange: rights.change,
    maySet: rights.set,
    previous: previous?.status,
    // Only the steps for "do not disturb" depend on these conditions, and `setDnd()` handles them.
    isOccupied: false,
    isDnd: false,
    isOfOtherDay: hasDayEnded(db, work, time) || isFutureDay(db, work),
  }
  return [...availableSteps(stepConditions), ...availableSteps({ ...stepConditions, hidesStart: true })].includes(step)
}

/** The last change that matters for this user's step: somebody started or finished the work, or the user changed it. */
const lastVisit = (db: Database, workID: number, userID: number) =>
  db.get<Visit>(
    `SELECT ID, newStatus, userID, createTime FROM workChanges
     WHERE workID = ?1 AND (
       userID = ?2 OR userID IS NOT NULL AND newStatus IN ('in_progress', 'inspection_pending', 'done'))
     ORDER BY ID DESC LIMIT 1`,
    workID,
    userID,
  )

/** If a work was reassigned or paused and the user may not know that yet, returns it as they last knew it. */
export function workAsLeft(db: Database, work: WorkRow, { step, userID, time }: StepAttempt): WorkRow {
  if (step !== 'in_progress' && step !== 'done') return work
  const wasAssigned = db.get('SELECT 1 FROM workAssignments WHERE workID = ? AND userID = ?', work.ID, userID)
  const wasUnassigned = !assigneeAt(db, work.ID, time) && workRightsOn(db, { ...work, userID: null }, userID).set
  if (!wasAssigned && !wasUnassigned) return work
  const last = lastVisit(db, work.ID, userID)
  const isLeft = work.status === 'paused' && last?.userID === userID
  if (!isLeft && !isToDo(work.status)) return work
  const status = isLeft ? last.newStatus : work.status
  // Somebody who tapped "Start" less than a minute ago may still be at the door. Then an error tells them that the room
  // was reassigned.
  const isInRoom = status === 'in_progress' || step === 'done' || time < unixNow() - secondsPerMinute
  return isInRoom ? { ...work, userID, status } : work
}

/** Loads the state of the work and its room when a step arrives at the server. */
export function readStepContext(db: Database, requested: WorkRow, attempt: StepAttempt): StepContext {
  const { step, userID, time } = attempt
  const currentWork: WorkRow = isMissed(requested) ? { ...requested, status: 'open' } : requested
  // If others have paused the work since, it wasn't paused yet when the user tapped.
  const isPausedSince = currentWork.status === 'paused' && time < (currentWork.since ?? 0)
  const work =
    canTakeStep(db, currentWork, attempt) && !isPausedSince ? currentWork : workAsLeft(db, currentWork, attempt)

  const previous = work.previousID ? findWork(db, work.previousID) : undefined
  const followUp = followUpOf(db, work.ID)
  const actedOn = step === 'rework' ? followUp : work
  const unit = findUnit(db, work.unitID)!
  const isCleaned = step === 'done' && resultingRoomStatus(work) && !hasDayEnded(db, work)
  return {
    work,
    previous,
    followUp,
    actedOn,
    unit,
    isAllowed: actedOn !== undefined && canTakeStep(db, actedOn, attempt),
    outcome: stepOutcome(step, {
      status: work.status,
      makes: resultingRoomStatus(work),
      previous: previous?.status,
      followUp: followUp?.status,
    }),
    last: lastVisit(db, work.ID, userID),
    dirtyAgain: (isCleaned && unit.dirtyAgain) || 0,
  }
}

/**
 * Decides about a step, by the table above:
 * - "apply": carry it out.
 * - "ignore": nothing is left to do, since it was applied before (second tap, retry), or others have finished the room.
 * - "recordAsEarlier": record the cleaning as older than the current state of the room.
 * - "reject": respond with an error.
 */
export function decideOnStep(
  { step, userID, time, seen }: StepAttempt,
  { work: { status, previousID, userID: assigneeID }, outcome, isAllowed, last, dirtyAgain }: StepContext,
): 'apply' | 'ignore' | 'recordAsEarlier' | 'reject' {
  // In these cases the last visit no longer matters: the room was inspected since, or the work before this one is done
  // again.
  const isPast = (status === 'waiting' && previousID !== null) || (status === 'done' && last?.newStatus !== 'done')
  const visit = isPast ? undefined : last
  const isOwnVisit = visit?.userID === userID
  const isLater = visit !== undefined && visit.createTime > time
  // A supervisor may have marked the room as clean before the user did, or before the user's step arrived.
  const isBehind =
    step === 'done' || step === 'paused' || (step !== 'open' && step !== 'rework' && time < (last?.createTime ?? 0))
  if (isFinished(status) && assigneeID === userID && isBehind) return 'ignore'
  if (!isAllowed) return outcome.status === status && isOwnVisit ? 'ignore' : 'reject'
  if (time < dirtyAgain) return isLater ? 'reject' : 'recordAsEarlier'
  // The user's checklist answers may have started the work, and the clocks of two devices differ.
  if (isOwnVisit && (visit.newStatus === 'in_progress' || visit.createTime <= time + secondsPerMinute)) return 'apply'
  const hasSeen =
    !seen || [status, visit?.newStatus ?? status].some(candidate => progressOf(candidate) === progressOf(seen))
  return hasSeen && !isLater ? 'apply' : 'reject'
}

/** Reduces the status of a work to "open", "in_progress", or one of the finished statuses. */
const progressOf = (status: WorkStatus) => (isFinished(status) ? status : isStarted(status) ? 'in_progress' : 'open')
