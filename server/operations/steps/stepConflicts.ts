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
import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { assigneeAt } from '../works/assignWork.ts'
import { workRightsOn } from '../works/openWork.ts'
import { todayIn } from '../works/days.ts'
import { findUnit, findWork, followUpOf, type UnitRow, type WorkRow } from '../works/rows.ts'
import { resultingRoomStatus } from '../works/writeStatus.ts'

/**
 * Decides about steps that arrive late. Devices queue them while they are offline, and a step counts from the time of
 * the tap. For example, Ben taps "Done" at 9:00, but his phone is offline until 10:00. Then it depends on what has
 * happened to the room since 9:00: the table in `stepConflicts.test.ts` lists the cases. The first rule that applies in
 * `decideOnStep()` wins.
 *
 * Taps on "do not disturb" have their own rule, see `setDnd()`.
 */

/** A step that a user has tapped. */
export interface StepAttempt {
  step: WorkStep
  userID: number
  time: number
  /** The hotel's date at that time. */
  day: Day
  /** The status that the user's device showed when they tapped. */
  seen?: WorkStatus
}

export interface Visit {
  ID: number
  newStatus: WorkStatus
  userID: number
  createTime: number
}

/** What is stored about a work and its room when a step arrives. */
export interface StoredState {
  /** The hotel's current date. */
  today: Day
  /** A missed maintenance is "open" here, as devices that were offline still show it. */
  work: WorkRow
  previous?: WorkRow
  followUp?: WorkRow
  /** The work on which the user tapped. For "rework" it is the inspection, while `work` is the cleaning before it. */
  tapped?: WorkRow
  /** Whether the user has the right to do the tapped work. */
  mayWork: boolean
  unit: UnitRow
  /** The last change of the work that matters for this step, see `findLastVisit()`. */
  lastVisit?: Visit
}

/** How a user left a work that others have paused or reassigned since. */
export type WorkAsLeft = Pick<WorkRow, 'userID' | 'status'>

/**
 * Whether the day of a cleaning or inspection is over. Maintenance has no such end: it moves to the next day until it
 * is done.
 */
export const hasDayEnded = ({ flavour, day }: WorkRow, today: Day) => flavour === 'housekeeping' && day < today

/**
 * Whether a cleaning is planned for a later day and can't be done early. Done today, it would count as tomorrow's
 * cleaning, although the room will be dirty again by then.
 */
export const isFutureDay = ({ flavour, day, flags, conditions }: WorkRow, today: Day) =>
  flavour === 'housekeeping' &&
  day > today &&
  !canBeDoneEarly({ flags: flags.split(',') as WorkFlag[], conditions: conditions.split(',') })

/** Whether a maintenance was missed. A user may still have done it on a device that was offline. */
export const isMissed = ({ flavour, status }: WorkRow) => flavour === 'ppm' && status === 'inactive'

/** The last change that matters for this user's step: somebody started or finished the work, or the user changed it. */
const findLastVisit = (db: Database, workID: number, userID: number) =>
  db.get<Visit>(
    `SELECT ID, newStatus, userID, createTime FROM workChanges
     WHERE workID = ?1 AND (
       userID = ?2 OR userID IS NOT NULL AND newStatus IN ('in_progress', 'inspection_pending', 'done'))
     ORDER BY ID DESC LIMIT 1`,
    workID,
    userID,
  )

export function readStoredState(db: Database, requested: WorkRow, { step, userID }: StepAttempt): StoredState {
  const work: WorkRow = isMissed(requested) ? { ...requested, status: 'open' } : requested
  const followUp = followUpOf(db, work.ID)
  const tapped = step === 'rework' ? followUp : work
  return {
    today: todayIn(db, work.quorlID),
    work,
    previous: work.previousID ? findWork(db, work.previousID) : undefined,
    followUp,
    tapped,
    mayWork: tapped !== undefined && workRightsOn(db, tapped, userID).change,
    unit: findUnit(db, work.unitID)!,
    lastVisit: findLastVisit(db, work.ID, userID),
  }
}

/**
 * Returns how the user left the work, if others have paused or reassigned it since and the user may not know that yet.
 * Then the user gets it back.
 */
export function findWorkAsLeft(
  db: Database,
  { work, mayWork }: Pick<StoredState, 'work' | 'mayWork'>,
  { step, userID, time }: Omit<StepAttempt, 'day'>,
): WorkAsLeft | undefined {
  if (step !== 'in_progress' && step !== 'done') return undefined
  const isPaused = work.status === 'paused'
  // Devices offer no "Done" for a paused work, so the user's device didn't know about the pause.
  const isPausedSince = isPaused && (step === 'done' || time < (work.since ?? 0))
  if (mayWork && !isPausedSince) return undefined

  let { status } = work
  if (isPaused) {
    const lastVisit = findLastVisit(db, work.ID, userID)
    if (lastVisit?.userID !== userID) return undefined
    status = lastVisit.newStatus
  } else if (!isToDo(status)) {
    return undefined
  }

  // Somebody who tapped "Start" less than a minute ago may still be at the door. Then an error tells them that the room
  // was reassigned.
  const isPerhapsAtDoor = step === 'in_progress' && time >= unixNow() - secondsPerMinute
  if (isPerhapsAtDoor && status !== 'in_progress') return undefined
  return hadWork(db, work, userID, time) ? { userID, status } : undefined
}

/** Whether the user had the work before, or could take it because it was unassigned at the time of the tap. */
function hadWork(db: Database, work: WorkRow, userID: number, time: number): boolean {
  const assignment = db.get('SELECT 1 FROM workAssignments WHERE workID = ? AND userID = ?', work.ID, userID)
  if (assignment) return true
  if (assigneeAt(db, work.ID, time)) return false
  return workRightsOn(db, { ...work, userID: null }, userID).set
}

/** Whether the user can take this step, whatever buttons their hotel shows. */
function canTakeStep(
  { step, day }: StepAttempt,
  { today, work, tapped, mayWork }: StoredState,
  asLeft: WorkAsLeft | undefined,
): boolean {
  if (!tapped) return false
  const conditions = {
    status: (asLeft ?? tapped).status,
    mayChange: mayWork || asLeft !== undefined,
    maySet: mayWork || asLeft !== undefined,
    // Only "rework" depends on this condition, and there the cleaning comes before the tapped inspection.
    previous: work.status,
    // Only the steps for "do not disturb" depend on these conditions, and `setDnd()` handles them.
    isOccupied: false,
    isDnd: false,
    isOfOtherDay: hasDayEnded(tapped, day) || isFutureDay(tapped, today),
  }
  const hasButton = (hidesStart: boolean) => availableSteps({ ...conditions, hidesStart }).includes(step)
  return hasButton(false) || hasButton(true)
}

/** Returns the statuses of the work, of the works before and after it, and of the room after a step. */
export const outcomeOf = (step: WorkStep, { work, previous, followUp }: StoredState): Outcome =>
  stepOutcome(step, {
    status: work.status,
    makes: resultingRoomStatus(work),
    previous: previous?.status,
    followUp: followUp?.status,
  })

/**
 * What happens to a step:
 * - "apply": it is carried out.
 * - "onlyCorrectStart": the work has already begun or ended, but this late "Start" shows since when the user was there.
 * - "recordAsEarlier": the room has become dirty again, so the cleaning only appears in the history.
 * - "ignore": nothing is left to do.
 * - "reject": newer changes conflict with it.
 */
export type Decision = 'apply' | 'onlyCorrectStart' | 'recordAsEarlier' | 'ignore' | 'reject'

/**
 * Decides what happens to a step that a user has tapped, perhaps long ago. `asLeft` is set if the user gets back a work
 * that others have paused or reassigned since. The first rule that applies wins.
 */
export function decideOnStep(attempt: StepAttempt, stored: StoredState, asLeft?: WorkAsLeft): Decision {
  const { step, userID, time, seen } = attempt
  const { today, work, unit } = stored
  const { status } = asLeft ?? work
  const alreadyApplied = step === 'in_progress' ? 'onlyCorrectStart' : 'ignore'
  if (isFinishedForUser(attempt, stored, asLeft ?? work)) return alreadyApplied

  const visit = relevantVisit(stored, status)
  const isOwnVisit = visit?.userID === userID
  const isLater = visit !== undefined && visit.createTime > time

  // The step isn't possible any more, or the user has tapped it twice.
  if (!canTakeStep(attempt, stored, asLeft)) {
    const isTappedTwice = isOwnVisit && outcomeOf(step, stored).status === status
    return isTappedTwice ? alreadyApplied : 'reject'
  }

  // The room has become dirty again since the user cleaned it.
  const isCleaned = step === 'done' && resultingRoomStatus(work) && !hasDayEnded(work, today)
  if (isCleaned && time < (unit.dirtyAgain ?? 0)) return isLater ? 'reject' : 'recordAsEarlier'

  // The user was in the room last. Their checklist answers may have started the work, and the clocks of two devices
  // differ.
  if (isOwnVisit && (visit.newStatus === 'in_progress' || visit.createTime <= time + secondsPerMinute)) return 'apply'

  // Otherwise, the step only counts if the user knew what others had done. Without `seen`, assume that.
  if (isLater) return 'reject'
  const isUpToDate = !seen || isSameProgress(seen, status) || isSameProgress(seen, visit?.newStatus ?? status)
  return isUpToDate ? 'apply' : 'reject'
}

/**
 * Whether the user's room is already finished: by the user, who has tapped twice, or by others for them, perhaps even
 * before the user.
 */
function isFinishedForUser(
  { step, userID, time }: StepAttempt,
  { lastVisit }: StoredState,
  { userID: assigneeID, status }: WorkAsLeft,
): boolean {
  if (!isFinished(status) || assigneeID !== userID) return false
  if (step === 'done' || step === 'paused') return true
  if (step === 'open' || step === 'rework') return false
  return time < (lastVisit?.createTime ?? 0)
}

/**
 * Returns the last visit, if it still matters: not if the room was inspected since, or if the work before this one is
 * done again.
 */
function relevantVisit({ work, lastVisit }: StoredState, status: WorkStatus): Visit | undefined {
  const isPreviousRepeated = status === 'waiting' && work.previousID !== null
  const isInspectedSince = status === 'done' && lastVisit?.newStatus !== 'done'
  return isPreviousRepeated || isInspectedSince ? undefined : lastVisit
}

const isSameProgress = (first: WorkStatus, second: WorkStatus) => progressOf(first) === progressOf(second)

/** Reduces the status of a work to "open", "in_progress", or one of the finished statuses. */
function progressOf(status: WorkStatus): WorkStatus {
  if (isFinished(status)) return status
  return isStarted(status) ? 'in_progress' : 'open'
}
