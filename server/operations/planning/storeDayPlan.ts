import { isAdditional } from '../../../api/operations/works/statusTexts.ts'
import { isStarted, isFinished, type WorkStatus } from '../../../api/operations/works/steps.ts'
import type { Database } from '../../core/data/database.ts'
import { resolveWorkNotifications } from '../works/assignWork.ts'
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
  const { quorlID, flavour, day, isToday, now } = dayToPlan
  const existing = new Map(
    db
      .all<ExistingWork>(
        `SELECT ID, unitID, routineID, roomTypeID, userID, status, conditions,
           EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID) AS isTouched,
           flags NOT LIKE '%miniWork%' AND flags NOT LIKE '%isRefresh%'
             AND EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID) AS isComplete
         FROM works WHERE quorlID = ? AND flavour = ? AND day = ?`,
        quorlID,
        flavour,
        day,
      )
      .map(work => [keyOf(work), work]),
  )
  const plannedRows = planned.map(work => ({ ...work, routineID: work.routine.ID }))
  const plannedKeys = new Set(plannedRows.map(keyOf))
  for (const [key, work] of existing) {
    // Overdue maintenance isn't in the plan of this day, but stays.
    if (plannedKeys.has(key) || work.isTouched || flavour === 'ppm') continue
    resolveWorkNotifications(db, work.ID)
    db.run('DELETE FROM works WHERE ID = ?', work.ID)
  }

  const states = db.all<RoomState>(
    `SELECT ID, isDnd, frontOfficeStatus = 'occupied' AS isOccupied, housekeepingStatus = 'dirty' AS isDirty,
       EXISTS (SELECT 1 FROM stays WHERE unitID = workUnits.ID AND departure <= ?2 AND CASE state
         WHEN 'here' THEN frontOfficeStatus = 'occupied'
         WHEN 'expected' THEN arrival = ?2 AND housekeepingStatus IN ('clean', 'inspected') END) AS isLeaving
     FROM workUnits WHERE quorlID = ?1`,
    quorlID,
    day,
  )
  const stateOf = new Map(states.map(state => [state.ID, state]))
  const isToRepeat = (work: (typeof plannedRows)[number]) =>
    isToday && mustRepeat(work, existing.get(keyOf(work)), stateOf.get(work.unitID)!)
  const unitsToRepeat = new Set(plannedRows.filter(isToRepeat).map(({ unitID }) => unitID))
  const followUps = new Map(plannedRows.map(work => [`${work.unitID} ${work.routine.followUpID}`, work]))
  const written = new Map<string, number>()
  const workIDs: number[] = []
  for (const work of plannedRows) {
    const { flags, eta, etd, entries } = work
    const conditions = entries.map(({ condition }) => condition)
    const existingWork = existing.get(keyOf(work))
    // The room was cleaned already, and its next guest only needs something like a cot. Keep the finished cleaning as
    // it is.
    if (existingWork?.isComplete && isAdditional(work)) {
      written.set(`${work.unitID} ${work.routineID}`, existingWork.ID)
      continue
    }
    const columns = { conditions: conditions.join(), flags: flags.join(), eta, etd }
    const { isDnd, isLeaving } = stateOf.get(work.unitID)!
    const isFollowUp = followUps.has(`${work.unitID} ${work.routineID}`)
    const isWaiting =
      isFollowUp || (conditions.includes('checkout') && !conditions.includes('stay') && (!isToday || isLeaving))
    const status: WorkStatus = isWaiting ? 'waiting' : isDnd && isToday ? 'delay' : 'open'
    const isRepeated = unitsToRepeat.has(work.unitID) && isRoomWork(work.routine)
    let ID = existingWork?.ID
    if (ID === undefined) {
      const { unitID, routineID, roomTypeID } = work
      ID = db.insert('works', { quorlID, flavour, day, unitID, routineID, roomTypeID, status, ...columns })
    } else {
      const { isTouched, status: before } = existingWork!
      const wasWaiting = before === 'open' || before === 'waiting' || before === 'delay'
      const followsPlan = isRepeated || (flavour === 'housekeeping' && wasWaiting && !isFollowUp)
      db.update('works', ID, isTouched ? columns : { ...columns, status })
      if (isTouched && followsPlan && status !== before) writeStatus(db, findWork(db, ID)!, status, { time: now })
    }
    written.set(`${work.unitID} ${work.routineID}`, ID)
    workIDs.push(ID)
    writeEntries(db, ID, work, existingWork && !isRepeated && isStarted(existingWork.status))
  }
  updateCreditsAndPriority(db, workIDs)
  for (const { unitID, routineID } of plannedRows) {
    const previous = followUps.get(`${unitID} ${routineID}`)
    if (!previous) continue
    db.run(
      'UPDATE works SET previousID = ? WHERE ID = ?',
      written.get(`${unitID} ${previous.routineID}`)!,
      written.get(`${unitID} ${routineID}`)!,
    )
  }
}

interface RoomState {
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
  const isNewDeparture =
    entries.some(({ condition }) => condition === 'checkout') && !existingWork.conditions.includes('checkout')
  // If somebody only brought towels, the room hasn't been cleaned.
  return !existingWork.isComplete || isNewDeparture || Boolean(room.isDirty && !room.isOccupied)
}

/**
 * Replaces the entries of a work with the planned ones. Keeps labels that users switched by hand, and all entries if
 * the work is in progress.
 */
function writeEntries(db: Database, workID: number, { entries }: WantedWork, isBegun = false) {
  db.run(
    'DELETE FROM workEntries WHERE workID = ? AND condition NOT IN (SELECT value FROM json_each(?))',
    workID,
    JSON.stringify(entries.map(({ condition }) => condition)),
  )
  const keptEntries = isBegun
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
