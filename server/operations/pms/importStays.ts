import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { toUnixTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { changeRoom, undoNightUse } from '../works/changeRoom.ts'
import { invalidatePlans } from '../works/days.ts'
import type { UnitRow } from '../works/rows.ts'
import { arrivalTime, recordArrival, recordDeparture, departureTime, moveDueGuests, type Stay } from './guests.ts'
import type { ListedStay, StayList } from './readStays.ts'

interface StayRow extends Stay, ListedStay {
  state: 'expected' | 'here' | 'left'
}

/** Resets rooms in which nobody slept. Until the list of stays was imported, they counted as used overnight. */
function resetUnusedRooms(db: Database, quorlID: number, usedUnits: Set<number>) {
  const assumedRooms = db.all<UnitRow>('SELECT * FROM workUnits WHERE quorlID = ? AND beforeNight IS NOT NULL', quorlID)
  for (const room of assumedRooms) {
    if (!usedUnits.has(room.ID)) undoNightUse(db, room)
  }
}

/** Marks rooms as used if a guest arrived after the last list and slept there. */
function markUsedRooms(db: Database, usedUnits: Set<number>, today: Day, midnight: number) {
  const rooms = db.all<UnitRow>(
    `SELECT * FROM workUnits WHERE ID IN (SELECT value FROM json_each(?)) AND housekeepingStatus IN ('clean', 'inspected')
       AND NOT EXISTS (SELECT 1 FROM roomEvents WHERE unitID = workUnits.ID AND event = 'clean' AND createTime >= ?)`,
    JSON.stringify([...usedUnits]),
    midnight,
  )
  for (const room of rooms) changeRoom(db, room, { housekeepingStatus: 'dirty', lastUse: today - 1 })
}

const keyOf = ({ unitID, arrival }: ListedStay) => `${unitID} ${arrival}`

/**
 * Whether this guest comes after a day guest, who had the room only for some hours. The list may no longer contain the
 * day guest.
 */
function followsDayGuest({ arrival, departure, eta }: ListedStay, dayGuest: ListedStay): boolean {
  const staysOverNight = departure > arrival
  const isDayGuest = dayGuest.departure === arrival && dayGuest.eta < dayGuest.etd
  return staysOverNight && isDayGuest && dayGuest.etd <= eta
}

/**
 * Updates the stays from a list, which contains all guests of today. Its rows have no guest ID, so a guest is
 * recognised by room and arrival day:
 *
 * | Known guest            | Row with the same room and arrival day       | Meaning                                  |
 * | ---------------------- | -------------------------------------------- | ---------------------------------------- |
 * | Until Friday           | Until Saturday                               | The same guest stays longer              |
 * | Left at 11:00 today    | Until 13:00, and it is 12:00                 | The guest is still there                 |
 * | Day guest, until 14:00 | Until tomorrow, arrives at 16:00             | Another guest, who comes after the first |
 * | Day guest, until 14:00 | Until tomorrow, no arrival time, it is 13:00 | The same guest, who now stays overnight  |
 * | Day guest, until 14:00 | Until tomorrow, no arrival time, it is 15:00 | Another guest                            |
 * | Is there               | None                                         | Has left                                 |
 * | Is expected            | None                                         | Has cancelled                            |
 *
 * - If the list has a day guest and a guest for the night in one room, each is compared with the known one of its kind.
 * - If a row can't be read, the missing guest may be in it, and stays as they are (`isUnclear()`).
 */
export function importStays(db: Database, quorlID: number, list: StayList, today: Day) {
  const { stays, isUnclear, hasArrivalTime, rows } = list
  const timezone = timezoneOfQuorl(db, quorlID)
  // Load these before the list adds new ones, which would count as missing in the list below.
  const openStays = db.all<StayRow>(
    "SELECT stays.* FROM workUnits JOIN stays ON unitID = workUnits.ID WHERE quorlID = ? AND state != 'left'",
    quorlID,
  )
  const staysByArrival = Map.groupBy(stays, keyOf)
  const listedIDs = new Set<number>()
  for (const stay of stays) {
    const arrivalsInRoom = staysByArrival.get(keyOf(stay))!.length
    const existingStay = findExistingStay(db, stay, arrivalsInRoom)
    // Without an arrival time, two guests can't be told apart. It is more likely that the same guest stays longer.
    const mayBeAnotherGuest = hasArrivalTime(stay) || existingStay?.state === 'left'
    if (!existingStay || (mayBeAnotherGuest && followsDayGuest(stay, existingStay))) {
      const hasLeft = departureTime(stay, timezone) <= unixNow()
      db.insert('stays', { ...stay, state: hasLeft ? 'left' : 'expected' })
      continue
    }
    listedIDs.add(existingStay.ID)
    updateStay(db, existingStay, stay, timezone)
  }
  for (const stay of openStays) {
    if (!listedIDs.has(stay.ID) && !isUnclear(stay)) endMissingStay(db, stay, today)
  }

  const usedUnits = new Set(stays.filter(({ arrival }) => arrival < today).map(({ unitID }) => unitID))
  // Reset unused rooms only if all rows could be read: the guest of an invalid row may have slept in any room.
  if (rows.every(({ problem }) => problem === 'time')) resetUnusedRooms(db, quorlID, usedUnits)
  markUsedRooms(db, usedUnits, today, toUnixTime({ day: today, seconds: 0 }, timezone))
  moveDueGuests(db, quorlID)
  invalidatePlans(db, quorlID)
}

/**
 * Finds the known stay with the same room and arrival day. If two guests arrive in a room on the same day, one of them
 * leaves on that day, too, so that has to match as well. If there is only one, the departure may have changed since the
 * last list.
 */
const findExistingStay = (db: Database, stay: ListedStay, arrivalsInRoom: number) =>
  db.get<StayRow>(
    `SELECT * FROM stays WHERE unitID = ?1 AND arrival = ?2 AND (?4 = 1 OR (departure > arrival) = (?3 > arrival))
     ORDER BY (departure > arrival) = (?3 > arrival) DESC, ID DESC LIMIT 1`,
    stay.unitID,
    stay.arrival,
    stay.departure,
    arrivalsInRoom,
  )

function updateStay(db: Database, existingStay: StayRow, stay: ListedStay, timezone: string) {
  if (existingStay.state !== 'left') {
    db.update('stays', existingStay.ID, stay)
    return
  }
  // Many guests ask for a later departure on their last day. By the time the list contains it, they may have been
  // marked as gone.
  const hasMoreTime = departureTime(stay, timezone) > Math.max(departureTime(existingStay, timezone), unixNow())
  if (stay.departure <= existingStay.departure && !hasMoreTime) return
  db.update('stays', existingStay.ID, stay)
  // The guest was marked as gone, but is still there. Record an arrival on the day of the assumed departure.
  recordArrival(db, existingStay, arrivalTime({ ...stay, arrival: existingStay.departure }, timezone))
}

/** Ends a stay that is no longer in the list: the guest has left or, if they were only expected, cancelled. */
function endMissingStay(db: Database, stay: StayRow, today: Day) {
  if (stay.state !== 'here') {
    db.run('DELETE FROM stays WHERE ID = ?', stay.ID)
    return
  }
  const newerGuest = db.get(
    "SELECT 1 FROM stays WHERE unitID = ? AND ID != ? AND state != 'left' AND arrival < ?",
    stay.unitID,
    stay.ID,
    today,
  )
  // Another guest has slept there since, and is still there. So the room doesn't count as a departure.
  if (newerGuest) db.update('stays', stay.ID, { state: 'left', departure: today - 1 })
  else recordDeparture(db, stay)
}
