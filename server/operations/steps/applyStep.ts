import { stepOutcome, type WorkStatus, type WorkStep } from '../../../api/operations/works/steps.ts'
import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { HttpError } from '../../core/httpError.ts'
import { unixNow } from '../../core/time/time.ts'
import type { ActionType } from '../../entries/notifications/actionTypes.ts'
import { beginning } from '../../entries/richText.ts'
import { planDay } from '../planning/planDay.ts'
import { carryOverMaintenance } from '../planning/maintenanceRounds.ts'
import { distributeWorks } from '../planning/distributeWorks.ts'
import { changeRoom } from '../works/changeRoom.ts'
import { dayIn, invalidatePlans, todayIn } from '../works/days.ts'
import { assignWork } from '../works/assignWork.ts'
import { checklistMetas, entriesOf } from '../works/records.ts'
import { findUnit, findWork, worksInRoom, type WorkRow } from '../works/rows.ts'
import { notifyAssignees, notifyStep } from '../works/notify.ts'
import { latestSince, writeStatus } from '../works/writeStatus.ts'
import { applyDnd, recordDirtyTime, isClosed, isPerhapsOccupied, isToClean, workStatusFor } from './roomStatus.ts'
import {
  isFutureDay,
  isMissed,
  hasDayEnded,
  decideOnStep,
  findWorkAsLeft,
  outcomeOf,
  readStoredState,
  type StepAttempt,
  type StoredState,
  type Visit,
} from './stepConflicts.ts'

const workHasChanged = () => new HttpError(409, 'This work has changed in the meantime')

/**
 * Applies a step, such as "done" or "rework", to a work, with its effects on the room and the assignment. Throws if
 * newer changes conflict with it. `time` is when the user tapped: queued steps arrive later.
 */
export function applyStep(
  db: Database,
  requested: WorkRow,
  step: WorkStep,
  userID: number,
  { result = '', seen, time = unixNow() }: { result?: string; seen?: WorkStatus; time?: number } = {},
): void {
  if (step === 'delay' || step === 'remove_dnd') return setDnd(db, requested, step, userID, time)
  const attempt: StepAttempt = { step, userID, time, day: dayIn(db, requested.quorlID, time), seen }
  const stored = readStoredState(db, requested, attempt)
  const asLeft = findWorkAsLeft(db, stored, attempt)
  const decision = decideOnStep(attempt, stored, asLeft)
  if (decision === 'reject') throw rejectionOf(attempt, stored)
  if (decision === 'ignore') return

  const { today, work, lastVisit } = stored
  // If others have paused or reassigned the work since, it counts as the user left it.
  const { userID: assigneeID, status } = asLeft ?? work
  const isInRoom = status === 'in_progress' && lastVisit?.userID === userID
  db.transaction(() => {
    const startTime = isInRoom ? correctStartTime(db, work.ID, lastVisit, time) : time
    if (decision === 'recordAsEarlier') {
      recordEarlierCleaning(db, stored, status, attempt)
      return
    }
    if (isMissed(requested) && attempt.day === today) reopenRound(db, work, today, time)
    if (step !== 'rework') {
      // Moving the round to today may have changed its assignee, so read the work again.
      const currentWork = findWork(db, work.ID)!
      assignToActor(db, currentWork, assigneeID ?? userID, { today, time: startTime })
    }
    if (decision === 'apply') updateStatuses(db, stored, attempt, result)
  })
}

/** Returns the error that explains to the user why a step isn't possible. */
function rejectionOf({ day }: StepAttempt, { today, work, tapped = work }: StoredState): HttpError {
  if (hasDayEnded(tapped, day)) return new HttpError(409, 'This day is over. Today’s rooms are in the list.')
  if (isFutureDay(work, today)) return new HttpError(409, 'This is still in the future')
  return workHasChanged()
}

/**
 * Reopens a missed maintenance round. An offline device still shows the rounds of the day before, but what the user
 * does today belongs to today's round.
 */
function reopenRound(db: Database, { ID, quorlID, flavour }: WorkRow, day: Day, time: number) {
  db.update('works', ID, { status: 'open' })
  carryOverMaintenance(db, { quorlID, flavour, day, now: time })
}

/**
 * Sets or ends "do not disturb" for a room. A late tap is ignored if the sign has changed since. Setting the sign is
 * also ignored if somebody has started or finished the room since.
 */
function setDnd(db: Database, work: WorkRow, step: 'delay' | 'remove_dnd', userID: number, time: number) {
  const unit = findUnit(db, work.unitID)!
  const today = todayIn(db, unit.quorlID)
  const isDnd = step === 'delay' ? 1 : 0
  const newerChange = db.get(
    `SELECT 1 FROM roomEvents WHERE unitID = ?1 AND event IN ('dnd', 'dndOver') AND createTime > ?3
     UNION ALL SELECT 1 FROM workChanges
     WHERE workID IN (SELECT ID FROM works WHERE unitID = ?1 AND day = ?2)
       -- Without a user, the status only follows from another change, such as a reopened inspection.
       AND userID IS NOT NULL AND newStatus IN ('in_progress', 'inspection_pending', 'done')
       AND createTime > ?3 AND ?4`,
    unit.ID,
    work.day,
    time,
    isDnd,
  )
  if (newerChange || unit.isDnd === isDnd || hasDayEnded(work, today)) return
  if (isDnd && !isPerhapsOccupied(db, unit)) throw workHasChanged()

  db.transaction(() => {
    changeRoom(db, unit, { isDnd }, time)
    const { status } = stepOutcome(step, work)
    if (status === work.status) {
      // The app shows for how long a work has been in progress or paused. So add only one second: that is enough for
      // devices to know whether they loaded the work before this step.
      const isOngoing = status === 'in_progress' || status === 'paused'
      db.update('works', work.ID, { since: latestSince(work, isOngoing ? Number(work.since) + 1 : time) })
    } else {
      writeStatus(db, work, status, { userID, time })
    }
    // The other works in the room follow.
    applyDnd(db, unit, today, isDnd, time)
  })
}

/**
 * Returns when the user started in this room, and corrects the history: checklist answers may have started the work
 * before the "Start" arrived that was tapped earlier, and others may have paused it, though the user was still there.
 * Call this before other changes of the work: it resets the work to "in progress".
 */
function correctStartTime(db: Database, workID: number, start: Visit, time: number): number {
  const previousChange = db.get<{ time: number | null }>(
    `SELECT max(createTime) AS time FROM workChanges
     WHERE workID = ? AND ID < ? AND newStatus IN ('in_progress', 'paused', 'abort', 'inspection_pending', 'done')`,
    workID,
    start.ID,
  )
  // If the tap is older than an earlier change of the work, it doesn't belong to this start.
  const belongsToStart = time >= (previousChange?.time ?? 0)
  const since = belongsToStart ? Math.min(start.createTime, time) : start.createTime
  // The user was still in the room, so remove the pauses that others recorded.
  db.run("DELETE FROM workChanges WHERE workID = ? AND ID > ? AND newStatus = 'paused'", workID, start.ID)
  db.update('workChanges', start.ID, { createTime: since })
  // `since` must not be older than a "do not disturb" that was set meanwhile. Otherwise the device that set it would
  // show it again.
  db.run(
    `UPDATE works SET status = 'in_progress', since = CASE status WHEN 'paused' THEN since ELSE max(?2, coalesce(
       (SELECT max(createTime) FROM roomEvents
        WHERE roomEvents.unitID = works.unitID AND event = 'dnd' AND createTime <= since), 0)) END
     WHERE ID = ?1`,
    workID,
    since,
  )
  return since
}

/** Assigns the work to the user who is in the room, from the time when they started. */
function assignToActor(db: Database, work: WorkRow, userID: number, { today, time }: { today: Day; time: number }) {
  const isAssignee = work.userID === userID
  const lastAssignment = db.get<{ createTime: number }>(
    'SELECT createTime FROM workAssignments WHERE workID = ? ORDER BY ID DESC LIMIT 1',
    work.ID,
  )
  if (isAssignee && (lastAssignment?.createTime ?? 0) <= time) return
  assignWork(db, work.ID, userID, { isHandedOver: !isAssignee || Boolean(work.isHandedOver), time })
  // `work` still contains the previous assignee. Don't notify them on a later day: they would take the notification as
  // being about today's room.
  if (!isAssignee && !hasDayEnded(work, today)) notifyAssignees(db, [work], 'takeOff', { userID })
}

/**
 * Records a cleaning that was reported late, when the room had already become dirty again. The history shows both. The
 * work still has to be done.
 */
function recordEarlierCleaning(
  db: Database,
  stored: StoredState,
  statusAsLeft: WorkStatus,
  { step, userID, time }: StepAttempt,
) {
  const { work, unit } = stored
  let status = statusAsLeft
  if (statusAsLeft === 'in_progress') {
    const finishedWork: WorkRow = { ...work, status: 'done' }
    status = workStatusFor(finishedWork, unit.housekeepingStatus, true) ?? statusAsLeft
  }
  writeStatus(db, work, status, { newStatus: outcomeOf(step, stored).status, userID, time })
  writeStatus(db, work, status, { time: unit.dirtyAgain! })
}

/**
 * Updates the status of a work, of the works before and after it, and of the room. If the work has to be done again,
 * also assigns it. Notifies the observers.
 */
function updateStatuses(db: Database, stored: StoredState, { step, userID, time }: StepAttempt, result: string) {
  const { today, work, previous, followUp, tapped = work, unit } = stored
  const outcome = outcomeOf(step, stored)
  if (outcome.room && !isClosed(unit) && !hasDayEnded(tapped, today)) {
    changeRoom(db, unit, { housekeepingStatus: outcome.room }, time)
    if (isToClean(outcome.room)) recordDirtyTime(db, unit, time)
  }

  let currentWork = work
  // If an inspector sends back a room of the day before, that is a new work of today.
  if (step === 'rework' && hasDayEnded(work, today)) currentWork = createReworkToday(db, work, today) ?? work
  if (outcome.status !== currentWork.status) {
    const newStatus = step === 'abort' ? 'abort' : outcome.status
    writeStatus(db, currentWork, outcome.status, { newStatus, userID, result: result || null, time })
  }
  if (step === 'abort' && work.userID === userID) undoAssignment(db, work, time)
  updateNeighbour(db, previous, outcome.previous, time)
  updateNeighbour(db, followUp, outcome.followUp, time)
  if (tapped.routineType === 'inspection' && (step === 'done' || step === 'rework')) {
    storeInspectionResult(db, tapped, time)
  }

  const isToRepeat = step === 'rework' || (step === 'open' && work.userID)
  const newAssigneeID = isToRepeat ? assignRework(db, currentWork, work.userID, time) : null
  const action = actionTypes[step]
  if (action) notifyStep(db, currentWork, { action, userID, text: beginning(result) }, newAssigneeID ?? undefined)
}

/** Updates the status of the work before or after another one, if there is such a work and its status changes. */
function updateNeighbour(db: Database, work: WorkRow | undefined, status: WorkStatus | undefined, time: number) {
  if (work && status && status !== work.status) writeStatus(db, work, status, { time })
}

/** Unassigns an aborted work if the user only got it by starting it, perhaps at the wrong door. */
function undoAssignment(db: Database, { ID, userID, isHandedOver }: WorkRow, time: number) {
  const [lastAssignment, previousAssignment] = db.all<{ userID: number | null; createTime: number }>(
    'SELECT userID, createTime FROM workAssignments WHERE workID = ? ORDER BY ID DESC LIMIT 2',
    ID,
  )
  if (!isHandedOver || !lastAssignment || previousAssignment?.userID) return
  const startAtAssignment = db.get(
    "SELECT 1 FROM workChanges WHERE workID = ? AND userID = ? AND createTime = ? AND newStatus = 'in_progress'",
    ID,
    userID,
    lastAssignment.createTime,
  )
  if (!startAtAssignment) return
  // If a user had unassigned the work, the app doesn't assign it now either.
  const wasUnassigned = previousAssignment !== undefined
  assignWork(db, ID, null, { isHandedOver: wasUnassigned, time })
}

/** Plans a room again today after an inspector has rejected the work of an earlier day. Returns the new work. */
function createReworkToday(db: Database, { quorlID, unitID, routineID }: WorkRow, today: Day): WorkRow | undefined {
  invalidatePlans(db, quorlID)
  planDay(db, quorlID, 'housekeeping', today, { requestedUnits: new Set([unitID]) })
  return worksInRoom(db, unitID, today).find(work => work.routineID === routineID)
}

/**
 * Assigns a work that has to be done again: to the previous assignee if they are present, else to another user. Returns
 * the ID of the assignee.
 */
function assignRework(db: Database, work: WorkRow, previousAssigneeID: number | null, time: number): number | null {
  // Another assignee only stays if a user has selected them.
  const keepsAssignee = work.userID && (work.userID === previousAssigneeID || work.isHandedOver)
  if (!keepsAssignee) {
    assignWork(db, work.ID, previousAssigneeID, { isHandedOver: false, time })
  }
  const { quorlID, flavour, day } = work
  distributeWorks(db, { quorlID, flavour, day, now: time }, work.ID)
  return findWork(db, work.ID)!.userID
}

/** Stores the result of an inspection, since the next one overwrites the answers. */
function storeInspectionResult(db: Database, { ID: workID }: WorkRow, time: number) {
  const answers = checklistMetas(db, entriesOf(db, [workID]), []).get(workID)
  if (!answers) return
  const { done, problem, skipped } = answers
  db.insert('inspectionResults', { workID, done, problem, skipped, createTime: time })
}

/** Type of the notification that the observers of a work get for each step. */
const actionTypes: Partial<Record<WorkStep, ActionType>> = {
  in_progress: 'process',
  done: 'do',
  open: 'reopen',
  rework: 'regress',
}
