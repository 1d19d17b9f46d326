import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { momentOf } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import { changeRoom, takeBackNight } from '../works/changeRoom.ts'
import { plansChanged } from '../works/days.ts'
import type { UnitRow } from '../works/rows.ts'
import { cameAt, guestCame, guestLeft, leavesAt, letTimePass, type Stay } from './guests.ts'
import type { ListedStay, StayList } from './readStays.ts'

interface StayRow extends Stay, ListedStay {
  state: 'expected' | 'here' | 'left'
}

/** A room counted as used before the list came, and nobody slept there. */
function leaveUnused(db: Database, quorlID: number, slept: Set<number>) {
  const guessed = db.all<UnitRow>('SELECT * FROM workUnits WHERE quorlID = ? AND beforeNight IS NOT NULL', quorlID)
  for (const room of guessed) {
    if (!slept.has(room.ID)) takeBackNight(db, room)
  }
}

/** Whoever came after the last list has slept there all the same. */
function noteNight(db: Database, slept: Set<number>, today: Day, midnight: number) {
  const rooms = db.all<UnitRow>(
    `SELECT * FROM workUnits WHERE ID IN (SELECT value FROM json_each(?)) AND housekeepingStatus IN ('clean', 'inspected')
       AND NOT EXISTS (SELECT 1 FROM roomEvents WHERE unitID = workUnits.ID AND event = 'clean' AND createTime >= ?)`,
    JSON.stringify([...slept]),
    midnight,
  )
  for (const room of rooms) changeRoom(db, room, { housekeepingStatus: 'dirty', lastUse: today - 1 })
}

const keyOf = ({ unitID, arrival }: ListedStay) => `${unitID} ${arrival}`

/** Somebody has the room for some hours, and this guest comes after that: not every list still names the first one. */
const comesAfter = ({ arrival, departure, eta }: ListedStay, first: ListedStay) =>
  departure > arrival && first.departure === arrival && first.eta < first.etd && first.etd <= eta

/** A list names all who are here today: who is missing has left, and who leaves later than before stays on. */
export function takeStays(db: Database, quorlID: number, { stays, isUnclear, isTimed, rows }: StayList, today: Day) {
  const timezone = timezoneOfQuorl(db, quorlID)
  const listed = new Set<number>()
  const sameDay = Map.groupBy(stays, keyOf)
  const slept = new Set(stays.flatMap(({ unitID, arrival }) => (arrival < today ? [unitID] : [])))
  const open = db.all<StayRow>(
    "SELECT stays.* FROM workUnits JOIN stays ON unitID = workUnits.ID WHERE quorlID = ? AND state != 'left'",
    quorlID,
  )
  for (const stay of stays) {
    // Of two who come on one day, one leaves on it. A single one may leave on another day than the list has told before.
    const known = db.get<StayRow>(
      `SELECT * FROM stays WHERE unitID = ?1 AND arrival = ?2 AND (?4 = 1 OR (departure > arrival) = (?3 > arrival))
       ORDER BY (departure > arrival) = (?3 > arrival) DESC, ID DESC LIMIT 1`,
      stay.unitID,
      stay.arrival,
      stay.departure,
      sameDay.get(keyOf(stay))!.length,
    )
    // Where no hour tells them apart, whoever is still there has rather stayed on.
    const mayBeOther = isTimed(stay) || known?.state === 'left'
    if (!known || (mayBeOther && comesAfter(stay, known))) {
      db.insert('stays', { ...stay, state: leavesAt(stay, timezone) <= unixNow() ? 'left' : 'expected' })
      continue
    }
    listed.add(known.ID)
    // Many ask for another hour when it is time to leave, and the clock has let them go before the list says so.
    const hasMoreTime = leavesAt(stay, timezone) > Math.max(leavesAt(known, timezone), unixNow())
    if (known.state !== 'left') db.update('stays', known.ID, stay)
    else if (stay.departure > known.departure || hasMoreTime) {
      db.update('stays', known.ID, stay)
      // She is back since the day on which she was taken for gone.
      guestCame(db, known, cameAt({ ...stay, arrival: known.departure }, timezone))
    }
  }
  for (const stay of open) {
    if (listed.has(stay.ID) || isUnclear(stay)) continue
    const isFollowed = db.get(
      "SELECT 1 FROM stays WHERE unitID = ? AND ID != ? AND state != 'left' AND arrival < ?",
      stay.unitID,
      stay.ID,
      today,
    )
    // Somebody else has slept there since, and is still there: her room is no departure.
    if (stay.state === 'here' && isFollowed) db.update('stays', stay.ID, { state: 'left', departure: today - 1 })
    else if (stay.state === 'here') guestLeft(db, stay)
    else db.run('DELETE FROM stays WHERE ID = ?', stay.ID)
  }
  // Whoever stands in a row that can't be read may have slept in any room.
  if (rows.every(({ problem }) => problem === 'time')) leaveUnused(db, quorlID, slept)
  noteNight(db, slept, today, momentOf({ day: today, seconds: 0 }, timezone))
  letTimePass(db, quorlID)
  plansChanged(db, quorlID)
}
