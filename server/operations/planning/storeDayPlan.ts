import type { Day } from '../../../api/time/days.ts'
import { isAdditional } from '../../../api/operations/works/statusTexts.ts'
import { isStarted, isFinished, type WorkStatus } from '../../../api/operations/works/steps.ts'
import type { Database } from '../../core/data/database.ts'
import { deleteWork } from '../works/assignWork.ts'
import { findWork } from '../works/rows.ts'
import { writeStatus } from '../works/writeStatus.ts'
import type { DayToPlan, PlannedRoomWork, Routine } from './plannedWorks.ts'
import type { Rule, WantedWork } from './wantedWorks.ts'
import { updateCreditsAndPriority } from '../labels/updateCreditsAndPriority.ts'

interface ExistingWork {
  ID: number
  unitID: number
  routineID: number
  roomTypeID: number
  userID: number | null
  status: WorkStatus
  conditions: string
  isTouched: 0 | 1
  /**
   * Whether somebody has worked on it, and it is a full cleaning instead of an additional task such as bringing a baby
   * cot.
   */
  isComplete: 0 | 1
}

interface PlannedRow extends PlannedRoomWork {
  routineID: number
}

/** Identifies a work of a day, planned or existing. */
const keyOf = (work: { unitID: number; routineID: number; roomTypeID: number }) =>
  `${work.unitID} ${work.routineID} ${work.roomTypeID}`

/**
 * Creates and updates the works of a day. Works that nobody has started follow the new plan, or are deleted if they are
 * no longer in it. Works in progress keep their status. A room that was already finished today is only cleaned again in
 * some cases (`mustRepeat()`), and then its inspection has to wait, too:
 *
 * | Finished today           | Since then                                        | Cleaned again |
 * | ------------------------ | ------------------------------------------------- | ------------- |
 * | Cleaned for a stay       | The guest leaves today after all                  | yes           |
 * | Cleaned                  | Dirty and vacant: a guest has used the room       | yes           |
 * | Only towels were brought | The room is to be cleaned after all               | yes           |
 * | Cleaned                  | The next guest needs a baby cot (additional task) | no            |
 */
export function storeDayPlan(db: Database, dayToPlan: DayToPlan, planned: PlannedRoomWork[]) {
  const { quorlID, day, isToday } = dayToPlan
  const existingWorks = loadExistingWorks(db, dayToPlan)
  const plannedRows = planned.map((work): PlannedRow => ({ ...work, routineID: work.routine.ID }))
  deleteUnplannedWorks(db, dayToPlan, existingWorks, plannedRows)

  const roomStates = loadRoomStates(db, quorlID, day)
  const rowsToRepeat = plannedRows.filter(
    work => isToday && mustRepeat(work, existingWorks.get(keyOf(work)), roomStates.get(work.unitID)!),
  )
  const unitsToRepeat = new Set(rowsToRepeat.map(({ unitID }) => unitID))
  // The work that comes first, such as the cleaning, by the room and the routine that follows, such as the inspection.
  const previousWorks = new Map(plannedRows.map(work => [`${work.unitID} ${work.routine.followUpID}`, work]))

  const storedIDs = new Map<string, number>()
  const changedIDs: number[] = []
  for (const work of plannedRows) {
    const roomAndRoutine = `${work.unitID} ${work.routineID}`
    const existingWork = existingWorks.get(keyOf(work))
    // The room was cleaned already, and its next guest only needs something like a cot. Keep the finished cleaning as
    // it is.
    if (existingWork?.isComplete && isAdditional(work)) {
      storedIDs.set(roomAndRoutine, existingWork.ID)
      continue
    }

    const isFollowUp = previousWorks.has(roomAndRoutine)
    const isRepeated = unitsToRepeat.has(work.unitID) && isRoomWork(work.routine)
    const status = plannedStatus(work, roomStates.get(work.unitID)!, { isFollowUp, isToday })
    const workID = existingWork
      ? updateWork(db, dayToPlan, existingWork, work, status, { isFollowUp, isRepeated })
      : insertWork(db, dayToPlan, work, status)
    storedIDs.set(roomAndRoutine, workID)
    changedIDs.push(workID)
    // What somebody has already started doesn't change.
    const keepExisting = existingWork !== undefined && isStarted(existingWork.status) && !isRepeated
    writeEntries(db, workID, work, { keepExisting })
  }
  updateCreditsAndPriority(db, changedIDs)

  // Only now do all works have an ID.
  for (const { unitID, routineID } of plannedRows) {
    const previousWork = previousWorks.get(`${unitID} ${routineID}`)
    if (!previousWork) continue
    db.run(
      'UPDATE works SET previousID = ? WHERE ID = ?',
      storedIDs.get(`${unitID} ${previousWork.routineID}`)!,
      storedIDs.get(`${unitID} ${routineID}`)!,
    )
  }
}

/** Returns the works that the day already has, by `keyOf()`. */
function loadExistingWorks(db: Database, { quorlID, flavour, day }: DayToPlan): Map<string, ExistingWork> {
  const works = db.all<ExistingWork>(
    `SELECT ID, unitID, routineID, roomTypeID, userID, status, conditions,
       EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID) AS isTouched,
       flags NOT LIKE '%miniWork%' AND flags NOT LIKE '%isRefresh%'
         AND EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID) AS isComplete
     FROM works WHERE quorlID = ? AND flavour = ? AND day = ?`,
    quorlID,
    flavour,
    day,
  )
  return new Map(works.map(work => [keyOf(work), work]))
}

/** Deletes works that are no longer in the plan, unless somebody has worked on them. */
function deleteUnplannedWorks(
  db: Database,
  { flavour }: DayToPlan,
  existingWorks: Map<string, ExistingWork>,
  plannedRows: PlannedRow[],
) {
  // Overdue maintenance isn't in the plan of this day, but stays.
  if (flavour === 'ppm') return
  const plannedKeys = new Set(plannedRows.map(keyOf))
  for (const [key, work] of existingWorks) {
    if (plannedKeys.has(key) || work.isTouched) continue
    deleteWork(db, work.ID)
  }
}

interface RoomState {
  /** ID of the work unit. */
  ID: number
  isDnd: 0 | 1
  isOccupied: 0 | 1
  isDirty: 0 | 1
  /**
   * Whether the cleaning has to wait for a departure: the guest in the room leaves today, or a ready room is booked for
   * a few hours today. False if the next guest has moved into a dirty room: that is cleaned at once.
   */
  isLeaving: 0 | 1
}

function loadRoomStates(db: Database, quorlID: number, day: Day): Map<number, RoomState> {
  const states = db.all<RoomState>(
    `SELECT ID, isDnd, frontOfficeStatus = 'occupied' AS isOccupied, housekeepingStatus = 'dirty' AS isDirty,
       EXISTS (SELECT 1 FROM stays WHERE unitID = workUnits.ID AND departure <= ?2 AND CASE state
         WHEN 'here' THEN frontOfficeStatus = 'occupied'
         WHEN 'expected' THEN arrival = ?2 AND housekeepingStatus IN ('clean', 'inspected') END) AS isLeaving
     FROM workUnits WHERE quorlID = ?1`,
    quorlID,
    day,
  )
  return new Map(states.map(state => [state.ID, state]))
}

const isRoomWork = ({ type }: Routine) => type === 'housekeeping' || type === 'inspection'

/**
 * Whether a room has to be cleaned (again), so that its inspection has to wait. The cases are listed at
 * `storeDayPlan()`.
 */
function mustRepeat(
  { routine, flags, entries }: PlannedRoomWork,
  existingWork: ExistingWork | undefined,
  room: RoomState,
): boolean {
  if (routine.type !== 'housekeeping' || isAdditional({ flags })) return false
  // The room has no cleaning for today yet. An inspection that is left from the day before has to wait for it.
  if (!existingWork) return true
  if (!isFinished(existingWork.status)) return false
  // If somebody only brought towels, the room hasn't been cleaned.
  if (!existingWork.isComplete) return true

  const isDeparture = entries.some(({ condition }) => condition === 'checkout')
  const isNewDeparture = isDeparture && !existingWork.conditions.includes('checkout')
  const wasUsedSince = Boolean(room.isDirty) && !room.isOccupied
  return isNewDeparture || wasUsedSince
}

/** Returns the status of a work that nobody has started. */
function plannedStatus(
  { entries }: PlannedRow,
  { isLeaving, isDnd }: RoomState,
  { isFollowUp, isToday }: { isFollowUp: boolean; isToday: boolean },
): WorkStatus {
  if (isFollowUp) return 'waiting'
  const conditions = entries.map(({ condition }) => condition)
  const isDeparture = conditions.includes('checkout') && !conditions.includes('stay')
  // On later days, each departure is still to come.
  if (isDeparture && (!isToday || isLeaving)) return 'waiting'
  return isDnd && isToday ? 'delay' : 'open'
}

const columnsOf = ({ entries, flags, eta, etd }: PlannedRow) => ({
  conditions: entries.map(({ condition }) => condition).join(),
  flags: flags.join(),
  eta,
  etd,
})

/** Returns the ID of the new work. */
function insertWork(db: Database, { quorlID, flavour, day }: DayToPlan, work: PlannedRow, status: WorkStatus): number {
  const { unitID, routineID, roomTypeID } = work
  return db.insert('works', { quorlID, flavour, day, unitID, routineID, roomTypeID, status, ...columnsOf(work) })
}

/**
 * Updates a work, and returns its ID. If somebody has worked on it, its status only changes if the room is cleaned
 * again, or if the work is still to be started and doesn't depend on another one.
 */
function updateWork(
  db: Database,
  { flavour, now }: DayToPlan,
  { ID, isTouched, status: currentStatus }: ExistingWork,
  work: PlannedRow,
  status: WorkStatus,
  { isFollowUp, isRepeated }: { isFollowUp: boolean; isRepeated: boolean },
): number {
  if (!isTouched) {
    db.update('works', ID, { ...columnsOf(work), status })
    return ID
  }
  db.update('works', ID, columnsOf(work))
  const isToStart = currentStatus === 'open' || currentStatus === 'waiting' || currentStatus === 'delay'
  const followsPlan = isRepeated || (flavour === 'housekeeping' && isToStart && !isFollowUp)
  if (followsPlan && status !== currentStatus) writeStatus(db, findWork(db, ID)!, status, { time: now })
  return ID
}

/**
 * Replaces the entries of a work with the planned ones, but keeps labels that users switched by hand. With
 * `keepExisting`, entries that the work already has stay as they are.
 */
function writeEntries(
  db: Database,
  workID: number,
  { entries }: WantedWork,
  { keepExisting }: { keepExisting: boolean },
) {
  db.run(
    'DELETE FROM workEntries WHERE workID = ? AND condition NOT IN (SELECT value FROM json_each(?))',
    workID,
    JSON.stringify(entries.map(({ condition }) => condition)),
  )
  const keptEntries = keepExisting
    ? db.all<Pick<Rule, 'condition'>>('SELECT condition FROM workEntries WHERE workID = ?', workID)
    : []
  for (const { condition, settingID, checklistID, priority, credits, labels } of entries) {
    if (keptEntries.some(entry => entry.condition === condition)) continue
    const { ID: entryID } = db.get<{ ID: number }>(
      `INSERT INTO workEntries (workID, condition, settingID, checklistID, priority, credits) VALUES (?, ?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET settingID = excluded.settingID, checklistID = excluded.checklistID,
         priority = excluded.priority, credits = excluded.credits RETURNING ID`,
      workID,
      condition,
      settingID,
      checklistID,
      priority,
      credits,
    )!
    db.run("DELETE FROM labelsOfEntries WHERE entryID = ? AND choice = 'rules'", entryID)
    for (const label of labels) {
      db.run(
        'INSERT OR IGNORE INTO labelsOfEntries (entryID, labelID, checklistID, credits) VALUES (?, ?, ?, ?)',
        entryID,
        label.labelID,
        label.checklistID,
        label.credits,
      )
    }
  }
}
