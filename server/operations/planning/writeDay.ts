import { isAdditional } from '../../../api/operations/works/statusTexts.ts'
import { isBegun, isFinished, type WorkStatus } from '../../../api/operations/works/steps.ts'
import type { Database } from '../../core/data/database.ts'
import { workIsOver } from '../works/giveWork.ts'
import { findWork } from '../works/rows.ts'
import { writeStatus } from '../works/writeStatus.ts'
import type { DayPlace, Planned, Routine } from './plannedWorks.ts'
import type { Rule, WantedWork } from './wantedWorks.ts'
import { weigh } from '../labels/weigh.ts'

interface ExistingWork {
  ID: number
  unitID: number
  routineID: number
  roomTypeID: number
  userID: number | null
  status: WorkStatus
  conditions: string
  isTouched: 0 | 1
  /** It was more than an additional task when something happened with it, and stays so. */
  isWhole: 0 | 1
}

const keyOf = (work: { unitID: number; routineID: number; roomTypeID: number }) =>
  `${work.unitID} ${work.routineID} ${work.roomTypeID}`

export function writeDay(db: Database, place: DayPlace, planned: Planned[]) {
  const { quorlID, flavour, day, isToday, now } = place
  const existing = new Map(
    db
      .all<ExistingWork>(
        `SELECT ID, unitID, routineID, roomTypeID, userID, status, conditions,
           EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID) AS isTouched,
           flags NOT LIKE '%miniWork%' AND flags NOT LIKE '%isRefresh%'
             AND EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID) AS isWhole
         FROM works WHERE quorlID = ? AND flavour = ? AND day = ?`,
        quorlID,
        flavour,
        day,
      )
      .map(work => [keyOf(work), work]),
  )
  const places = planned.map(one => ({ ...one, routineID: one.routine.ID }))
  const wanted = new Set(places.map(keyOf))
  for (const [key, work] of existing) {
    // Maintenance that is left over from before is wanted still.
    if (wanted.has(key) || work.isTouched || flavour === 'ppm') continue
    workIsOver(db, work.ID)
    db.run('DELETE FROM works WHERE ID = ?', work.ID)
  }

  const states = db.all<RoomNow>(
    `SELECT ID, isDnd, frontOfficeStatus = 'occupied' AS isOccupied, housekeepingStatus = 'dirty' AS isDirty,
       EXISTS (SELECT 1 FROM stays WHERE unitID = workUnits.ID AND departure <= ?2 AND CASE state
         WHEN 'here' THEN frontOfficeStatus = 'occupied'
         WHEN 'expected' THEN arrival = ?2 AND housekeepingStatus IN ('clean', 'inspected') END) AS isLeaving
     FROM workUnits WHERE quorlID = ?1`,
    quorlID,
    day,
  )
  const stateOf = new Map(states.map(state => [state.ID, state]))
  const isAgain = (work: (typeof places)[number]) =>
    isToday && isToDoAgain(work, existing.get(keyOf(work)), stateOf.get(work.unitID)!)
  const again = new Set(places.filter(isAgain).map(({ unitID }) => unitID))
  const followUps = new Map(places.map(one => [`${one.unitID} ${one.routine.followUpID}`, one]))
  const written = new Map<string, number>()
  const workIDs: number[] = []
  for (const work of places) {
    const { flags, eta, etd, entries } = work
    const conditions = entries.map(({ condition }) => condition)
    const known = existing.get(keyOf(work))
    // Once a room is clean, its next guest may only need a cot. Whoever cleaned it has cleaned it all the same.
    if (known?.isWhole && isAdditional(work)) {
      written.set(`${work.unitID} ${work.routineID}`, known.ID)
      continue
    }
    const columns = { conditions: conditions.join(), flags: flags.join(), eta, etd }
    const { isDnd, isLeaving } = stateOf.get(work.unitID)!
    const isFollowUp = followUps.has(`${work.unitID} ${work.routineID}`)
    const waits =
      isFollowUp || (conditions.includes('checkout') && !conditions.includes('stay') && (!isToday || isLeaving))
    const status: WorkStatus = waits ? 'waiting' : isDnd && isToday ? 'delay' : 'open'
    const redone = again.has(work.unitID) && isRoomWork(work.routine)
    let ID = known?.ID
    if (ID === undefined) {
      const { unitID, routineID, roomTypeID } = work
      ID = db.insert('works', { quorlID, flavour, day, unitID, routineID, roomTypeID, status, ...columns })
    } else {
      const { isTouched, status: before } = known!
      const isWaiting = before === 'open' || before === 'waiting' || before === 'delay'
      const follows = redone || (flavour === 'housekeeping' && isWaiting && !isFollowUp)
      db.update('works', ID, isTouched ? columns : { ...columns, status })
      if (isTouched && follows && status !== before) writeStatus(db, findWork(db, ID)!, status, { time: now })
    }
    written.set(`${work.unitID} ${work.routineID}`, ID)
    workIDs.push(ID)
    writeEntries(db, ID, work, known && !redone && isBegun(known.status))
  }
  weigh(db, workIDs)
  for (const { unitID, routineID } of places) {
    const previous = followUps.get(`${unitID} ${routineID}`)
    if (!previous) continue
    db.run(
      'UPDATE works SET previousID = ? WHERE ID = ?',
      written.get(`${unitID} ${previous.routineID}`)!,
      written.get(`${unitID} ${routineID}`)!,
    )
  }
}

interface RoomNow {
  ID: number
  isDnd: 0 | 1
  isOccupied: 0 | 1
  isDirty: 0 | 1
  /**
   * Who leaves today is still in it, or only comes, for some hours, and it is ready for her. The next guest may be there
   * already, and finds it dirty.
   */
  isLeaving: 0 | 1
}

const isRoomWork = ({ type }: Routine) => type === 'housekeeping' || type === 'inspection'

/** The room was cleaned for a guest who stays, and now she leaves; or somebody has used it since. */
function isToDoAgain({ routine, flags, entries }: Planned, known: ExistingWork | undefined, room: RoomNow): boolean {
  if (routine.type !== 'housekeeping' || isAdditional({ flags })) return false
  // What is left to inspect from the day before waits for it.
  if (!known) return true
  if (!isFinished(known.status)) return false
  const leaves = entries.some(({ condition }) => condition === 'checkout') && !known.conditions.includes('checkout')
  // Who only brought towels hasn't cleaned it.
  return !known.isWhole || leaves || Boolean(room.isDirty && !room.isOccupied)
}

/** What somebody has switched on or off by hand stays so, and nobody's list changes while she goes through it. */
function writeEntries(db: Database, workID: number, { entries }: WantedWork, isBegun = false) {
  db.run(
    'DELETE FROM workEntries WHERE workID = ? AND condition NOT IN (SELECT value FROM json_each(?))',
    workID,
    JSON.stringify(entries.map(({ condition }) => condition)),
  )
  const kept = isBegun
    ? db.all<Pick<Rule, 'condition'>>('SELECT condition FROM workEntries WHERE workID = ?', workID)
    : []
  for (const { condition, settingID, checklistID, priority, credits, labels } of entries) {
    if (kept.some(one => one.condition === condition)) continue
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
