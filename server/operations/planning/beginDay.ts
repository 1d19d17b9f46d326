import type { Day } from '../../../api/time/days.ts'
import { closedReason } from '../../../api/roomStates.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { toUnixTime } from '../../core/time/localTime.ts'
import { secondsPerHour } from '../../core/time/time.ts'
import { changeRoom } from '../works/changeRoom.ts'
import { resolveWorkRequests, assignWork } from '../works/assignWork.ts'
import { hasSystem } from '../works/pmsInterpreter.ts'
import { addQuorlDays } from '../works/quorlDays.ts'
import type { UnitRow } from '../works/rows.ts'
import { invalidatePlans } from '../works/days.ts'

/** In seconds. If a work has been in progress for longer, somebody forgot to end it. */
export const maxWorkSeconds = 6 * secondsPerHour

/**
 * Whether it is known which rooms are used overnight: from a reservation system, or from a list of stays, which is
 * valid for its own day and the next. If not, each guest room counts as used every night.
 */
export function knowsGuests(db: Database, quorlID: number, today: Day): boolean {
  const list = db.get<{ day: Day | null }>('SELECT day FROM stayLists WHERE quorlID = ?', quorlID)
  if (list && !hasSystem(db, quorlID)) return list.day !== null && list.day >= today - 1
  return Boolean(
    db.get('SELECT 1 FROM workUnits JOIN stays ON unitID = workUnits.ID WHERE quorlID = ? LIMIT 1', quorlID),
  )
}

/** Starts a new day: rooms that were used overnight become dirty, and "do not disturb" ends. */
export function beginDay(db: Database, quorlID: number, day: Day) {
  addQuorlDays(db, quorlID, day)
  const areGuestsKnown = knowsGuests(db, quorlID, day)
  // The next days were planned by a list of stays that may be outdated now, so plan them again.
  if (!areGuestsKnown) invalidatePlans(db, quorlID)
  const rooms = db.all<UnitRow & { wasUsed: 0 | 1 }>(
    `SELECT *, frontOfficeStatus = 'occupied' OR ?2 AND type = 'location' AND roomType = 'room' AND isActive AS wasUsed
     FROM workUnits WHERE quorlID = ?1 AND (wasUsed OR isDnd)`,
    quorlID,
    areGuestsKnown ? 0 : 1,
  )
  for (const room of rooms) {
    if (!room.wasUsed || closedReason(room)) {
      changeRoom(db, room, { isDnd: 0 })
      continue
    }
    const isUseCertain = room.frontOfficeStatus === 'occupied'
    const beforeNight = isUseCertain ? null : room.housekeepingStatus
    changeRoom(db, room, { isDnd: 0, housekeepingStatus: 'dirty', lastUse: day - 1, beforeNight })
  }

  const removedRooms = db.all<UnitRow>(
    "SELECT * FROM workUnits WHERE quorlID = ? AND isActive = 0 AND housekeepingStatus IN ('clean', 'inspected')",
    quorlID,
  )
  // A room that is no longer in the hotel's file may be under construction. It counts as dirty from the next morning
  // on.
  for (const room of removedRooms) changeRoom(db, room, { housekeepingStatus: 'dirty' })

  carryOverWorks(db, quorlID, day)
  carryOverInspections(db, quorlID, day)
  resolveWorkRequests(
    db,
    `EXISTS (SELECT 1 FROM works WHERE ID = entryID AND quorlID = ? AND flavour = 'housekeeping' AND day < ?)`,
    quorlID,
    day,
  )
}

/**
 * Work in progress in a vacant room moves to the new day, so that the room is cleaned only once. Work that somebody
 * forgot to end is planned again instead.
 */
function carryOverWorks(db: Database, quorlID: number, day: Day) {
  const midnight = toUnixTime({ day, seconds: 0 }, timezoneOfQuorl(db, quorlID))
  const worksInProgress = db.all<{ ID: number; unitID: number }>(
    `SELECT works.ID, unitID FROM works JOIN workUnits ON workUnits.ID = unitID
     WHERE works.quorlID = ? AND flavour = 'housekeeping' AND day = ? AND status IN ('in_progress', 'paused')
       AND frontOfficeStatus = 'vacant' AND since >= ?`,
    quorlID,
    day - 1,
    midnight - maxWorkSeconds,
  )
  if (!worksInProgress.length) return

  // These rooms may have been planned for the new day in advance. Delete that, since each room has one cleaning a day.
  db.run(
    `DELETE FROM works WHERE quorlID = ? AND flavour = 'housekeeping' AND day = ? AND isHandedOver = 0
       AND unitID IN (SELECT value FROM json_each(?))
       AND NOT EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID)`,
    quorlID,
    day,
    JSON.stringify(worksInProgress.map(({ unitID }) => unitID)),
  )
  // The inspections that follow move, too.
  db.run(
    `UPDATE OR IGNORE works SET day = ?1
     WHERE day = ?1 - 1
       AND (ID IN (SELECT value FROM json_each(?2)) OR previousID IN (SELECT value FROM json_each(?2)))`,
    day,
    JSON.stringify(worksInProgress.map(({ ID }) => ID)),
  )
}

/**
 * The inspection of a room that was cleaned yesterday, and not used since, moves to the new day. It becomes unassigned,
 * so that a user who works today gets it.
 */
function carryOverInspections(db: Database, quorlID: number, day: Day) {
  const inspections = db.all<{ ID: number }>(
    `UPDATE OR IGNORE works SET day = ?2, flags = trim(replace(',' || flags || ',', ',hasDeparture,', ','), ',')
     WHERE quorlID = ?1 AND flavour = 'housekeeping' AND day = ?2 - 1 AND status = 'open' AND previousID IS NOT NULL
       AND unitID IN (SELECT ID FROM workUnits WHERE housekeepingStatus = 'clean' AND frontOfficeStatus = 'vacant')
       AND (roomTypeID, routineID) IN (SELECT roomTypeID, routineID FROM settingGroups WHERE isActive = 1)
     RETURNING ID`,
    quorlID,
    day,
  )
  for (const { ID } of inspections) assignWork(db, ID, null, { isHandedOver: false })
}
