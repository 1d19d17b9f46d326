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
  const guessed = db.all<UnitRow>('SELECT * FROM workUnits WHERE quorlID = ? AND beforeNight IS NOT NULL', quorlID)
  for (const room of guessed) {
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
const followsDayGuest = ({ arrival, departure, eta }: ListedStay, first: ListedStay) =>
  departure > arrival && first.departure === arrival && first.eta < first.etd && first.etd <= eta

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
export function importStays(
  db: Database,
  quorlID: number,
  { stays, isUnclear, hasArrivalTime: isTimed, rows }: StayList,
  today: Day,
) {
  const timezone = timezoneOfQuorl(db, quorlID)
  const listedIDs = new Set<number>()
  const sameDay = Map.groupBy(stays, keyOf)
  const usedUnits = new Set(stays.flatMap(({ unitID, arrival }) => (arrival < today ? [unitID] : [])))
  const openStays = db.all<StayRow>(
    "SELECT stays.* FROM workUnits JOIN stays ON unitID = workUnits.ID WHERE quorlID = ? AND state != 'left'",
    quorlID,
  )
  for (const stay of stays) {
    // If two guests arrive in a room on the same day, one of them leaves on that day, too. If there is only one, the
    // departure may have changed since the last list.
    const existingStay = db.get<StayRow>(
      `SELECT * FROM stays WHERE unitID = ?1 AND arrival = ?2 AND (?4 = 1 OR (departure > arrival) = (?3 > arrival))
       ORDER BY (departure > arrival) = (?3 > arrival) DESC, ID DESC LIMIT 1`,
      stay.unitID,
      stay.arrival,
      stay.departure,
      sameDay.get(keyOf(stay))!.length,
    )
    // Without an arrival time, two guests can't be told apart. It is more likely that the same guest stays longer.
    const mayBeOther = isTimed(stay) || existingStay?.state === 'left'
    if (!existingStay || (mayBeOther && followsDayGuest(stay, existingStay))) {
      db.insert('stays', { ...stay, state: departureTime(stay, timezone) <= unixNow() ? 'left' : 'expected' })
      continue
    }
    listedIDs.add(existingStay.ID)
    // Many guests ask for a later departure on their last day. By the time the list contains it, they may have been
    // marked as gone.
    const hasMoreTime = departureTime(stay, timezone) > Math.max(departureTime(existingStay, timezone), unixNow())
    if (existingStay.state !== 'left') db.update('stays', existingStay.ID, stay)
    else if (stay.departure > existingStay.departure || hasMoreTime) {
      db.update('stays', existingStay.ID, stay)
      // The guest was marked as gone, but is still there. Record an arrival on the day of the assumed departure.
      recordArrival(db, existingStay, arrivalTime({ ...stay, arrival: existingStay.departure }, timezone))
    }
  }
  for (const stay of openStays) {
    if (listedIDs.has(stay.ID) || isUnclear(stay)) continue
    const hasNewerGuest = db.get(
      "SELECT 1 FROM stays WHERE unitID = ? AND ID != ? AND state != 'left' AND arrival < ?",
      stay.unitID,
      stay.ID,
      today,
    )
    // Another guest has slept there since, and is still there. So the room doesn't count as a departure.
    if (stay.state === 'here' && hasNewerGuest) db.update('stays', stay.ID, { state: 'left', departure: today - 1 })
    else if (stay.state === 'here') recordDeparture(db, stay)
    else db.run('DELETE FROM stays WHERE ID = ?', stay.ID)
  }
  // Reset unused rooms only if all rows could be read: the guest of an invalid row may have slept in any room.
  if (rows.every(({ problem }) => problem === 'time')) resetUnusedRooms(db, quorlID, usedUnits)
  markUsedRooms(db, usedUnits, today, toUnixTime({ day: today, seconds: 0 }, timezone))
  moveDueGuests(db, quorlID)
  invalidatePlans(db, quorlID)
}
