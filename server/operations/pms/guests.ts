import type { Day } from '../../../api/time/days.ts'
import { isActionable } from '../../../api/operations/works/steps.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { localTime, toUnixTime } from '../../core/time/localTime.ts'
import { secondsPerHour, secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { changeRoom } from '../works/changeRoom.ts'
import { markRoomVacant } from '../steps/roomStatus.ts'
import { dayIn, invalidatePlans, todayIn } from '../works/days.ts'
import { findUnit, worksInRoom } from '../works/rows.ts'

export interface Stay {
  ID: number
  unitID: number
}

/** Records that a guest has arrived. */
export const recordArrival = (db: Database, { ID, unitID }: Stay, time = unixNow()) =>
  db.transaction(() => {
    const unit = findUnit(db, unitID)!
    const { quorlID } = unit
    db.run("UPDATE stays SET state = 'here' WHERE ID = ?", ID)
    changeRoom(db, unit, { frontOfficeStatus: 'occupied' }, time)
    // If the guest leaves today, the cleaning has to wait for that: the day was planned without this guest.
    const leavesToday = db.get('SELECT 1 FROM stays WHERE ID = ? AND departure <= ?', ID, todayIn(db, quorlID))
    if (leavesToday) invalidatePlans(db, quorlID)
  })

/** Records that a guest has left, so that the room can be cleaned. Some systems report a departure again each night. */
export const recordDeparture = (db: Database, { ID, unitID }: Stay, time = unixNow()) =>
  db.transaction(() => {
    if (db.get("SELECT 1 FROM stays WHERE ID = ? AND state = 'left'", ID)) return
    const { quorlID } = findUnit(db, unitID)!
    const day = dayIn(db, quorlID, time)
    const isEarly = Boolean(db.get('SELECT 1 FROM stays WHERE ID = ? AND departure > ?', ID, day))
    // The stay ends today, even if another departure was booked.
    db.run("UPDATE stays SET state = 'left', departure = ? WHERE ID = ?", day, ID)
    const otherGuest = db.get("SELECT 1 FROM stays WHERE unitID = ? AND state = 'here'", unitID)
    if (otherGuest) {
      invalidatePlans(db, quorlID)
      return
    }

    markRoomVacant(db, unitID, day, time, isEarly)
    // Usually the departure was expected, and its cleaning is planned. The guest may also have left the day before.
    const worksToday = worksInRoom(db, unitID, todayIn(db, quorlID))
    const isPlanned = worksToday.some(
      ({ routineType, status, conditions }) =>
        routineType === 'housekeeping' && isActionable(status, false) && conditions.includes('checkout'),
    )
    if (isPlanned) return
    // Somebody may have cleaned the room while the guest was still expected to stay, and that step may arrive later.
    db.run("UPDATE workUnits SET dirtyAgain = ? WHERE ID = ? AND housekeepingStatus = 'dirty'", time, unitID)
    invalidatePlans(db, quorlID)
  })

/** When a guest leaves, according to the reservation. */
interface Departure {
  departure: Day
  /** Departure time of the guest, in minutes after midnight. */
  etd: number
}

interface OpenStay extends Stay, Departure {
  state: 'here' | 'expected'
  arrival: Day
  eta: number
  isReady: 0 | 1
}

export const departureTime = ({ departure, etd }: Departure, timezone: string) =>
  toUnixTime({ day: departure, seconds: etd * secondsPerMinute }, timezone)

/**
 * Estimates when a guest arrived whose arrival nobody reported: now, or the evening before if the guest has slept
 * there. It is never after the departure, since a guest may only have come for some hours.
 */
export function arrivalTime({ arrival, ...leaving }: Departure & { arrival: Day }, timezone: string) {
  const now = unixNow()
  const { day } = localTime(now, timezone)
  const latest = arrival < day ? toUnixTime({ day, seconds: 0 }, timezone) - 1 : now
  return Math.min(latest, departureTime(leaving, timezone))
}

/**
 * If nobody reports arrivals and departures, guests arrive and leave at their expected times. A guest with "do not
 * disturb" is still there, and a new guest waits until the room is ready, but not overnight. Returns true if any guest
 * was moved.
 */
export function moveDueGuests(db: Database, quorlID: number): boolean {
  const now = unixNow()
  const timezone = timezoneOfQuorl(db, quorlID)
  const { day, seconds } = localTime(now, timezone)
  const openStays = db.all<OpenStay>(
    `SELECT stays.*, frontOfficeStatus = 'vacant' AND housekeepingStatus IN ('clean', 'inspected') AS isReady
     FROM workUnits JOIN stays ON unitID = workUnits.ID
     WHERE quorlID = ?1 AND state != 'left'
       AND (state = 'here' AND departure <= ?2 AND NOT (isDnd AND departure = ?2) OR state = 'expected' AND arrival <= ?2)
     ORDER BY state = 'expected'`,
    quorlID,
    day,
  )
  const dueStays = openStays.filter(stay => {
    if (stay.state === 'here') return departureTime(stay, timezone) <= now
    return stay.arrival < day || (stay.isReady && stay.eta * secondsPerMinute <= seconds)
  })
  for (const stay of dueStays) {
    if (stay.state === 'here') recordDeparture(db, stay, departureTime(stay, timezone))
    else recordArrival(db, stay, arrivalTime(stay, timezone))
  }
  return dueStays.length > 0
}

/**
 * Deletes stays after a year, with the front desk's notes about the guests, to protect their privacy. Only deletes
 * 1,000 at a time, so that other requests aren't blocked.
 */
export const deleteOldStays = (db: Database) =>
  db.run(
    'DELETE FROM stays WHERE ID IN (SELECT ID FROM stays WHERE arrival < ?1 AND departure < ?1 LIMIT 1000)',
    unixNow() / (24 * secondsPerHour) - 365,
  )
