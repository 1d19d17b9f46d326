/**
 * Changes the status of rooms from elsewhere: when the front desk records that a guest has left, or when a supervisor
 * sets it. The works in these rooms are updated.
 */
import { isFinished, isToDo, type WorkStatus } from '../../../api/operations/works/steps.ts'
import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { planDay } from '../planning/planDay.ts'
import { distributeWorks } from '../planning/distributeWorks.ts'
import { changeRoom, type RoomState } from '../works/changeRoom.ts'
import { invalidatePlans, todayIn } from '../works/days.ts'
import { resolveWorkNotifications } from '../works/assignWork.ts'
import { hasSystem } from '../works/pmsInterpreter.ts'
import { findUnit, findWork, worksInRoom, type UnitRow, type WorkRow } from '../works/rows.ts'
import { notifyAssignees } from '../works/notify.ts'
import { resultingRoomStatus, writeStatus } from '../works/writeStatus.ts'

export const isClosed = ({ housekeepingStatus: state }: { housekeepingStatus: string }) =>
  state === 'out_of_order' || state === 'out_of_service'

export const isToClean = (room: UnitRow['housekeepingStatus']) => room === 'dirty' || room === 'pickup'

/** Without a reservation system, a guest may be in any room that isn't clean yet. */
export const isPerhapsOccupied = (db: Database, unit: UnitRow) =>
  unit.frontOfficeStatus === 'occupied' ||
  (unit.roomType === 'room' &&
    unit.type === 'location' &&
    (unit.housekeepingStatus === 'dirty' || unit.housekeepingStatus === 'pickup') &&
    !hasSystem(db, unit.quorlID))

/**
 * Records when a room became dirty again, so that a "done" that was tapped before is recognised when it arrives late.
 * The status of the work isn't enough for that: checklist answers may have started it again by then.
 */
export const recordDirtyTime = (db: Database, { ID }: UnitRow, time = unixNow()) =>
  db.update('workUnits', ID, { dirtyAgain: time })

/**
 * Returns the status that a cleaning or inspection gets when its room has changed to this housekeeping status.
 * Undefined if it stays the same.
 */
export function workStatusFor(
  work: WorkRow,
  room: UnitRow['housekeepingStatus'],
  hasInspection: boolean,
): WorkStatus | undefined {
  const isInspection = work.routineType === 'inspection'
  switch (room) {
    case 'dirty': {
      if (isInspection) return 'waiting'
      // A cleaning in progress continues. Work such as bringing a cot is reopened, because there is more to do now.
      const isCleaningInProgress = work.status === 'in_progress' && resultingRoomStatus(work)
      return isToDo(work.status) || isCleaningInProgress ? undefined : 'open'
    }
    case 'pickup':
      return isInspection ? 'waiting' : 'rework'
    case 'clean':
      if (isInspection) return 'open'
      return hasInspection ? 'inspection_pending' : 'done'
    case 'inspected':
      return 'done'
    default:
      return isFinished(work.status) ? undefined : 'inactive'
  }
}

/**
 * Whether the room has already been cleaned for the next guest: guests often leave before the front desk records it,
 * and staff clean a room that they find empty.
 */
const isCleanedForNext = (db: Database, unitID: number, day: Day) =>
  Boolean(
    db.get(
      `SELECT 1 FROM works JOIN routines ON routines.ID = routineID JOIN workChanges AS cleaned ON cleaned.workID = works.ID
         LEFT JOIN workChanges AS former ON former.ID = (
           SELECT max(ID) FROM workChanges WHERE workID = works.ID AND ID < cleaned.ID)
       WHERE unitID = ?1 AND day = ?2 AND type = 'housekeeping' AND status IN ('inspection_pending', 'done')
         AND cleaned.newStatus IN ('inspection_pending', 'done') AND cleaned.userID IS NOT NULL
         AND cleaned.conditions LIKE '%checkout%'
         -- Approving a room isn't cleaning it, and a cleaning that began before the guest arrived was done for that guest.
         AND coalesce(former.newStatus, '') NOT IN ('inspection_pending', 'done')
         AND iif(former.newStatus = 'in_progress', former.createTime, cleaned.createTime) > coalesce(
           (SELECT max(createTime) FROM roomEvents WHERE unitID = ?1 AND event = 'came'), 0)`,
      unitID,
      day,
    ),
  )

/** Updates all work in a room that nobody is doing, such as the evening service, after "do not disturb" has changed. */
export function applyDnd(db: Database, { ID: unitID }: UnitRow, day: Day, isDnd: 0 | 1, time: number) {
  const affectedStatus = isDnd ? 'open' : 'delay'
  const newStatus = isDnd ? 'delay' : 'open'
  for (const work of worksInRoom(db, unitID, day)) {
    if (work.status !== affectedStatus) continue
    if (work.since) writeStatus(db, work, newStatus, { time })
    // Without a history, planning can still delete the work: if the guest leaves, there is no evening service.
    else db.update('works', work.ID, { status: newStatus })
  }
}

/** Records that the guest has left, so that the room can be cleaned. `isEarly`: on an earlier day than planned. */
export function markRoomVacant(db: Database, unitID: number, day: Day, time: number, isEarly: boolean) {
  const unit = findUnit(db, unitID)!
  db.transaction(() => {
    const changes: Partial<RoomState> = { frontOfficeStatus: 'vacant', isDnd: 0, lastUse: day }
    // If the guest leaves earlier than expected, today's cleaning was done for this same guest, so the room is dirty
    // again.
    const isDirty = !isClosed(unit) && (isEarly || !isCleanedForNext(db, unitID, day))
    if (isDirty) changes.housekeepingStatus = 'dirty'
    changeRoom(db, unit, changes, time)

    const waitingWorks = db.all<{ ID: number }>(
      `SELECT ID FROM works WHERE unitID = ? AND day = ? AND status = 'waiting' AND previousID IS NULL`,
      unitID,
      day,
    )
    for (const { ID } of waitingWorks) writeStatus(db, findWork(db, ID)!, 'open', { time })
    applyDnd(db, unit, day, 0, time)
  })
}

/**
 * Sets the housekeeping status that a supervisor has selected for these rooms. Returns the cleanings that are created
 * for them.
 */
export function setRoomStatus(
  db: Database,
  units: UnitRow[],
  status: UnitRow['housekeepingStatus'],
  userID: number,
): WorkRow[] {
  const { quorlID } = units[0]!
  const today = todayIn(db, quorlID)
  return db.transaction(() => {
    const workChanges: WorkChange[] = []
    const unitsWithoutCleaning: UnitRow[] = []
    for (const unit of units) {
      const roomChanges: Partial<RoomState> = { housekeepingStatus: status }
      // If the front desk had closed the room, it is vacant when it is in service again.
      if (isClosed({ housekeepingStatus: unit.frontOfficeStatus })) roomChanges.frontOfficeStatus = 'vacant'
      changeRoom(db, unit, roomChanges)
      if (isToClean(status)) recordDirtyTime(db, unit)

      const works = roomWorksIn(db, unit, today)
      workChanges.push(...updateWorks(db, works, status, userID))
      if (!works.some(isCleaning)) unitsWithoutCleaning.push(unit)
    }
    notifyOfChanges(db, workChanges, userID)

    invalidatePlans(db, quorlID)
    if (!isToClean(status) || !unitsWithoutCleaning.length) return []
    // In these rooms, today's only work may be an additional task, such as bringing a cot.
    return planCleaning(db, unitsWithoutCleaning, today, status, userID)
  })
}

const isCleaning = (work: WorkRow) => resultingRoomStatus(work) === 'clean'

/** Notifies the assignees of these works after a supervisor has changed the status of the rooms. */
function notifyOfChanges(db: Database, changes: WorkChange[], userID: number) {
  // The assignees get their works back, because the room is no longer closed. So resolve the notifications that they
  // had lost them.
  for (const { work } of changes) {
    if (work.status === 'inactive') resolveWorkNotifications(db, work.ID)
  }
  // Notify the assignees of cleanings that are open again. An inspection that becomes possible needs no notification.
  const reopened = changes.filter(({ work, next }) => isCleaning(work) && (next === 'open' || next === 'rework'))
  notifyAssignees(db, worksOf(reopened), 'reopen', { userID })
  // The room was closed, so notify the assignees, who may still be in it.
  const closed = changes.filter(({ next }) => next === 'inactive')
  notifyAssignees(db, worksOf(closed), 'takeOff', { userID })
}

const roomWorksIn = (db: Database, { ID }: UnitRow, day: Day) =>
  worksInRoom(db, ID, day).filter(({ routineType: type }) => type === 'housekeeping' || type === 'inspection')

/** A work before the change, and its new status. */
interface WorkChange {
  work: WorkRow
  next: WorkStatus
}

const worksOf = (changes: WorkChange[]) => changes.map(({ work }) => work)

/** Updates the works in a room after its housekeeping status has changed. */
function updateWorks(
  db: Database,
  works: WorkRow[],
  status: UnitRow['housekeepingStatus'],
  userID: number,
): WorkChange[] {
  const hasInspection = works.length > 1
  const changes: WorkChange[] = []
  for (const work of works) {
    const next = workStatusFor(work, status, hasInspection)
    if (!next || next === work.status) continue
    // A user who is only bringing a cot hasn't started the cleaning that the room needs now. So delete that start.
    if (work.status === 'in_progress' && isToClean(status) && !resultingRoomStatus(work)) {
      db.run("DELETE FROM workChanges WHERE workID = ? AND newStatus = 'in_progress'", work.ID)
    }
    writeStatus(db, work, next, { userID })
    changes.push({ work, next })
  }
  return changes
}

/**
 * Plans a cleaning today for rooms that have none, because a user has requested it. Returns the works in these rooms.
 * `roomStatus` is the new status of the rooms.
 */
function planCleaning(
  db: Database,
  units: UnitRow[],
  day: Day,
  roomStatus: UnitRow['housekeepingStatus'],
  userID: number,
): WorkRow[] {
  const { quorlID } = units[0]!
  const requestedUnits = new Set(units.map(({ ID }) => ID))
  planDay(db, quorlID, 'housekeeping', day, { requestedUnits })

  const works = units.flatMap(unit => roomWorksIn(db, unit, day))
  for (const work of works) {
    // Write the status even if it stays the same: without a history, the next planning could delete the work.
    const workStatus = workStatusFor(work, roomStatus, true) ?? work.status
    writeStatus(db, work, workStatus, { userID })
  }

  distributeWorks(db, { quorlID, flavour: 'housekeeping', day, now: unixNow() })
  // Read the works again: now they have assignees.
  const assignedWorks = works.map(({ ID }) => findWork(db, ID)!)
  const worksToDo = assignedWorks.filter(({ status }) => status === 'open' || status === 'rework')
  notifyAssignees(db, worksToDo, 'assign', { userID })
  return works
}
