/**
 * What is said of rooms by others than those who are in them: by the front desk when a guest has left, and by supervisors. The
 * work there follows.
 */
import { isFinished, isToDo, type WorkStatus } from '../../../api/operations/works/steps.ts'
import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { planDay } from '../planning/planDay.ts'
import { share } from '../planning/sharing.ts'
import { changeRoom } from '../works/changeRoom.ts'
import { plansChanged, todayIn } from '../works/days.ts'
import { workIsOver } from '../works/giveWork.ts'
import { hasSystem } from '../works/pmsMeaning.ts'
import { findUnit, findWork, worksInRoom, type UnitRow, type WorkRow } from '../works/rows.ts'
import { tellHolders } from '../works/tell.ts'
import { makes, writeStatus } from '../works/writeStatus.ts'

export const isClosed = ({ housekeepingStatus: state }: { housekeepingStatus: string }) =>
  state === 'out_of_order' || state === 'out_of_service'

export const isToClean = (room: UnitRow['housekeepingStatus']) => room === 'dirty' || room === 'pickup'

/** Where nobody tells at any moment who is in, a guest may be in each room that isn't clean yet. */
export const isPerhapsOccupied = (db: Database, unit: UnitRow) =>
  unit.frontOfficeStatus === 'occupied' ||
  (unit.roomType === 'room' &&
    unit.type === 'location' &&
    (unit.housekeepingStatus === 'dirty' || unit.housekeepingStatus === 'pickup') &&
    !hasSystem(db, unit.quorlID))

/** Who has called the room clean before may be heard later, and her answers may have begun it anew by then. */
export const becameDirty = (db: Database, { ID }: UnitRow, time = unixNow()) =>
  db.update('workUnits', ID, { dirtyAgain: time })

/** What a room's state says of the work in it. */
export function statusFor(
  work: WorkRow,
  room: UnitRow['housekeepingStatus'],
  isInspected: boolean,
): WorkStatus | undefined {
  const isInspection = work.routineType === 'inspection'
  switch (room) {
    case 'dirty':
      if (isInspection) return 'waiting'
      // Whoever cleans it goes on. Who only brings a cot has something else to do there now.
      return isToDo(work.status) || (work.status === 'in_progress' && makes(work)) ? undefined : 'open'
    case 'pickup':
      return isInspection ? 'waiting' : 'rework'
    case 'clean':
      return isInspection ? 'open' : isInspected ? 'inspection_pending' : 'done'
    case 'inspected':
      return 'done'
    default:
      return isFinished(work.status) ? undefined : 'inactive'
  }
}

/** Guests often leave before the front desk hears of it, and whoever found the room empty has cleaned it for the next one. */
const isCleanedForNext = (db: Database, unitID: number, day: Day) =>
  Boolean(
    db.get(
      `SELECT 1 FROM works JOIN routines ON routines.ID = routineID JOIN workChanges AS cleaned ON cleaned.workID = works.ID
         LEFT JOIN workChanges AS former ON former.ID = (
           SELECT max(ID) FROM workChanges WHERE workID = works.ID AND ID < cleaned.ID)
       WHERE unitID = ?1 AND day = ?2 AND type = 'housekeeping' AND status IN ('inspection_pending', 'done')
         AND cleaned.newStatus IN ('inspection_pending', 'done') AND cleaned.userID IS NOT NULL
         AND cleaned.conditions LIKE '%checkout%'
         -- Whoever only approves of it hasn't cleaned it, and what was begun before its guest came was done for her.
         AND coalesce(former.newStatus, '') NOT IN ('inspection_pending', 'done')
         AND iif(former.newStatus = 'in_progress', former.createTime, cleaned.createTime) > coalesce(
           (SELECT max(createTime) FROM roomEvents WHERE unitID = ?1 AND event = 'came'), 0)`,
      unitID,
      day,
    ),
  )

/** The guest of a room has left: now it can be cleaned. */
export function roomIsFree(db: Database, unitID: number, day: Day, time: number, isEarly: boolean) {
  const unit = findUnit(db, unitID)!
  db.transaction(() => {
    const vacant = { frontOfficeStatus: 'vacant', isDnd: 0, lastUse: day } as const
    // As long as she was to stay, it was cleaned for her.
    const isDirty = !isClosed(unit) && (isEarly || !isCleanedForNext(db, unitID, day))
    changeRoom(db, unit, { ...vacant, ...(isDirty && { housekeepingStatus: 'dirty' }) }, time)
    const waiting = db.all<{ ID: number }>(
      `SELECT ID FROM works WHERE unitID = ? AND day = ? AND status IN ('waiting', 'delay') AND previousID IS NULL`,
      unitID,
      day,
    )
    for (const { ID } of waiting) writeStatus(db, findWork(db, ID)!, 'open', { time })
  })
}

/** Gives rooms of a hotel another state, as their supervisor sees them. Gives the works that are new by it. */
export function setRoomStatus(
  db: Database,
  units: UnitRow[],
  status: UnitRow['housekeepingStatus'],
  userID: number,
): WorkRow[] {
  const { quorlID } = units[0]!
  const today = todayIn(db, quorlID)
  return db.transaction(() => {
    const rooms = units.map(unit => {
      changeRoom(db, unit, {
        housekeepingStatus: status,
        // A room that is in service again is as the front desk left it.
        ...(isClosed({ housekeepingStatus: unit.frontOfficeStatus }) && { frontOfficeStatus: 'vacant' }),
      })
      if (isToClean(status)) becameDirty(db, unit)
      const works = cleaningIn(db, unit, today)
      return { unit, works, changes: followRoom(db, works, status, userID) }
    })
    const changes = rooms.flatMap(room => room.changes)
    const becoming = (isMeant: (change: Change) => boolean) => changes.filter(isMeant).map(({ work }) => work)
    // They are theirs again.
    for (const { ID } of becoming(({ work }) => work.status === 'inactive')) workIsOver(db, ID)
    // That a room waits for its inspection is nothing special.
    const opened = becoming(({ work, next }) => makes(work) === 'clean' && (next === 'open' || next === 'rework'))
    tellHolders(db, opened, 'reopen', { userID })
    // Whoever is in the room goes out again.
    const closed = becoming(({ next }) => next === 'inactive')
    tellHolders(db, closed, 'takeOff', { userID })
    plansChanged(db, quorlID)
    // Who only brings a cot doesn't clean it.
    const idle = rooms.flatMap(({ unit, works }) => (works.some(work => makes(work) === 'clean') ? [] : unit))
    return idle.length && isToClean(status) ? planCleaning(db, idle, today, status, userID) : []
  })
}

const cleaningIn = (db: Database, { ID }: UnitRow, day: Day) =>
  worksInRoom(db, ID, day).filter(({ routineType: type }) => type === 'housekeeping' || type === 'inspection')

/** A work as it was, and what has become of it. */
interface Change {
  work: WorkRow
  next: WorkStatus
}

/** The works in a room follow its new state. */
function followRoom(db: Database, works: WorkRow[], status: UnitRow['housekeepingStatus'], userID: number): Change[] {
  return works.flatMap(work => {
    const next = statusFor(work, status, works.length > 1)
    if (!next || next === work.status) return []
    // Whoever is just bringing a cot has begun no cleaning, and can't say that it is done.
    if (work.status === 'in_progress' && isToClean(status) && !makes(work))
      db.run("DELETE FROM workChanges WHERE workID = ? AND newStatus = 'in_progress'", work.ID)
    writeStatus(db, work, next, { userID })
    return { work, next }
  })
}

/** Has rooms cleaned that nobody would clean today. What somebody has asked for stays, whatever the rules say of the day. */
function planCleaning(
  db: Database,
  units: UnitRow[],
  day: Day,
  status: UnitRow['housekeepingStatus'],
  userID: number,
): WorkRow[] {
  const { quorlID } = units[0]!
  planDay(db, quorlID, 'housekeeping', day, { askedFor: new Set(units.map(({ ID }) => ID)) })
  const made = units.flatMap(unit => cleaningIn(db, unit, day))
  for (const work of made) writeStatus(db, work, statusFor(work, status, true) ?? work.status, { userID })
  share(db, { quorlID, flavour: 'housekeeping', day, now: unixNow() })
  const given = made.map(({ ID }) => findWork(db, ID)!)
  const toDo = given.filter(work => work.status === 'open' || work.status === 'rework')
  tellHolders(db, toDo, 'assign', { userID })
  return made
}
