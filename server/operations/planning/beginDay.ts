import type { Day } from '../../../api/time/days.ts'
import { closedState } from '../../../api/roomStates.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { momentOf } from '../../core/time/localTime.ts'
import { hour } from '../../core/time/time.ts'
import { changeRoom } from '../works/changeRoom.ts'
import { askNoLonger, giveWork } from '../works/giveWork.ts'
import { hasSystem } from '../works/pmsMeaning.ts'
import { beginQuorlDay } from '../works/quorlDays.ts'
import type { UnitRow } from '../works/rows.ts'
import { plansChanged } from '../works/days.ts'

/** Whoever began longer before has forgotten to end it. */
export const longestWork = 6 * hour

/**
 * Without a reservation system nobody tells who sleeps in the hotel: then each guest room was used each night. A list of
 * stays tells it for its own day and the next.
 */
export function knowsGuests(db: Database, quorlID: number, today: Day): boolean {
  const list = db.get<{ day: Day | null }>('SELECT day FROM stayLists WHERE quorlID = ?', quorlID)
  if (list && !hasSystem(db, quorlID)) return list.day !== null && list.day >= today - 1
  return Boolean(
    db.get('SELECT 1 FROM workUnits JOIN stays ON unitID = workUnits.ID WHERE quorlID = ? LIMIT 1', quorlID),
  )
}

/** Over night, occupied rooms were slept in, and a new day asks anew who wants to be left alone. */
export function beginDay(db: Database, quorlID: number, day: Day) {
  beginQuorlDay(db, quorlID, day)
  const isTold = knowsGuests(db, quorlID, day)
  // The list by which the next days were planned may be too old by now.
  if (!isTold) plansChanged(db, quorlID)
  const rooms = db.all<UnitRow & { wasUsed: 0 | 1 }>(
    `SELECT *, frontOfficeStatus = 'occupied' OR ?2 AND type = 'location' AND roomType = 'room' AND isActive AS wasUsed
     FROM workUnits WHERE quorlID = ?1 AND (wasUsed OR isDnd)`,
    quorlID,
    isTold ? 0 : 1,
  )
  for (const room of rooms) {
    const isUsed = room.wasUsed && !closedState(room)
    const beforeNight = room.frontOfficeStatus === 'occupied' ? null : room.housekeepingStatus
    changeRoom(db, room, {
      isDnd: 0,
      ...(isUsed && { housekeepingStatus: 'dirty', lastUse: day - 1, beforeNight }),
    })
  }
  const closed = db.all<UnitRow>(
    "SELECT * FROM workUnits WHERE quorlID = ? AND isActive = 0 AND housekeepingStatus IN ('clean', 'inspected')",
    quorlID,
  )
  // It may be rebuilt until it comes back. One that was only missing for some hours is as it was.
  for (const room of closed) changeRoom(db, room, { housekeepingStatus: 'dirty' })
  takeOver(db, quorlID, day)
  takeInspectionsAlong(db, quorlID, day)
  askNoLonger(
    db,
    `EXISTS (SELECT 1 FROM works WHERE ID = entryID AND quorlID = ? AND flavour = 'housekeeping' AND day < ?)`,
    quorlID,
    day,
  )
}

/** Who is at an empty room at midnight goes on with it in the new day: it is cleaned once. What was forgotten is done anew. */
function takeOver(db: Database, quorlID: number, day: Day) {
  const begun = db.all<{ ID: number; unitID: number }>(
    `SELECT works.ID, unitID FROM works JOIN workUnits ON workUnits.ID = unitID
     WHERE works.quorlID = ? AND flavour = 'housekeeping' AND day = ? AND status IN ('in_progress', 'paused')
       AND frontOfficeStatus = 'vacant' AND since >= ?`,
    quorlID,
    day - 1,
    momentOf({ day, seconds: 0 }, timezoneOfQuorl(db, quorlID)) - longestWork,
  )
  if (!begun.length) return
  db.run(
    `DELETE FROM works WHERE quorlID = ? AND flavour = 'housekeeping' AND day = ? AND isHandedOver = 0
       AND unitID IN (SELECT value FROM json_each(?))
       AND NOT EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID)`,
    quorlID,
    day,
    JSON.stringify(begun.map(({ unitID }) => unitID)),
  )
  db.run(
    'UPDATE OR IGNORE works SET day = ?1 WHERE day = ?1 - 1 AND (ID IN (SELECT value FROM json_each(?2)) OR previousID IN (SELECT value FROM json_each(?2)))',
    day,
    JSON.stringify(begun.map(({ ID }) => ID)),
  )
}

/** A room that was cleaned yesterday, and that nobody has used since, is still to be inspected, by whoever is there now. */
function takeInspectionsAlong(db: Database, quorlID: number, day: Day) {
  const left = db.all<{ ID: number }>(
    `UPDATE OR IGNORE works SET day = ?2, flags = trim(replace(',' || flags || ',', ',hasDeparture,', ','), ',')
     WHERE quorlID = ?1 AND flavour = 'housekeeping' AND day = ?2 - 1 AND status = 'open' AND previousID IS NOT NULL
       AND unitID IN (SELECT ID FROM workUnits WHERE housekeepingStatus = 'clean' AND frontOfficeStatus = 'vacant')
       AND (roomTypeID, routineID) IN (SELECT roomTypeID, routineID FROM settingGroups WHERE isActive = 1)
     RETURNING ID`,
    quorlID,
    day,
  )
  for (const { ID } of left) giveWork(db, ID, null, { isHandedOver: false })
}
