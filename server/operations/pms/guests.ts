import type { Day } from '../../../api/time/days.ts'
import { isToGo } from '../../../api/operations/works/steps.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { localTime, momentOf } from '../../core/time/localTime.ts'
import { hour, minute, unixNow } from '../../core/time/time.ts'
import { changeRoom } from '../works/changeRoom.ts'
import { roomIsFree } from '../steps/roomStatus.ts'
import { dayIn, plansChanged, todayIn } from '../works/days.ts'
import { findUnit, worksInRoom } from '../works/rows.ts'

export interface Stay {
  ID: number
  unitID: number
}

/** Somebody has moved in. */
export const guestCame = (db: Database, { ID, unitID }: Stay, time = unixNow()) =>
  db.transaction(() => {
    const unit = findUnit(db, unitID)!
    const { quorlID } = unit
    db.run("UPDATE stays SET state = 'here' WHERE ID = ?", ID)
    changeRoom(db, unit, { frontOfficeStatus: 'occupied' }, time)
    // Where she leaves today, her room waits until then: the day was planned without her.
    if (db.get('SELECT 1 FROM stays WHERE ID = ? AND departure <= ?', ID, todayIn(db, quorlID)))
      plansChanged(db, quorlID)
  })

/** Somebody has given back the key: her room can be cleaned. Some systems tell it again each night. */
export const guestLeft = (db: Database, { ID, unitID }: Stay, time = unixNow()) =>
  db.transaction(() => {
    if (db.get("SELECT 1 FROM stays WHERE ID = ? AND state = 'left'", ID)) return
    const { quorlID } = findUnit(db, unitID)!
    const day = dayIn(db, quorlID, time)
    const isEarly = Boolean(db.get('SELECT 1 FROM stays WHERE ID = ? AND departure > ?', ID, day))
    // Whatever she had booked.
    db.run("UPDATE stays SET state = 'left', departure = ? WHERE ID = ?", day, ID)
    if (db.get("SELECT 1 FROM stays WHERE unitID = ? AND state = 'here'", unitID)) return plansChanged(db, quorlID)
    roomIsFree(db, unitID, day, time, isEarly)
    // Mostly her departure was awaited, and its cleaning is planned. She may have left the day before.
    const isPlanned = worksInRoom(db, unitID, todayIn(db, quorlID)).some(
      ({ routineType, status, conditions }) =>
        routineType === 'housekeeping' && isToGo(status, false) && conditions.includes('checkout'),
    )
    if (isPlanned) return
    // Who has cleaned it while she was to stay may be heard later.
    db.run("UPDATE workUnits SET dirtyAgain = ? WHERE ID = ? AND housekeepingStatus = 'dirty'", time, unitID)
    plansChanged(db, quorlID)
  })

interface Leaving {
  departure: Day
  /** In minutes after midnight. */
  etd: number
}

interface OpenStay extends Stay, Leaving {
  state: 'here' | 'expected'
  arrival: Day
  eta: number
  isReady: 0 | 1
}

export const leavesAt = ({ departure, etd }: Leaving, timezone: string) =>
  momentOf({ day: departure, seconds: etd * minute }, timezone)

/**
 * When somebody came of whom nobody has told it: now, or on the evening before where she has slept there. Whoever came for
 * some hours may have left by then.
 */
export function cameAt({ arrival, ...leaving }: Leaving & { arrival: Day }, timezone: string) {
  const now = unixNow()
  const { day } = localTime(now, timezone)
  const latest = arrival < day ? momentOf({ day, seconds: 0 }, timezone) - 1 : now
  return Math.min(latest, leavesAt(leaving, timezone))
}

/**
 * Where nobody tells of each guest who comes or goes, they do so at the hour that is known of them. Whoever doesn't want to
 * be disturbed is still there, and a new guest waits until her room is ready, but not over night. Tells whether anybody has
 * moved.
 */
export function letTimePass(db: Database, quorlID: number): boolean {
  const now = unixNow()
  const timezone = timezoneOfQuorl(db, quorlID)
  const { day, seconds } = localTime(now, timezone)
  const open = db.all<OpenStay>(
    `SELECT stays.*, frontOfficeStatus = 'vacant' AND housekeepingStatus IN ('clean', 'inspected') AS isReady
     FROM workUnits JOIN stays ON unitID = workUnits.ID
     WHERE quorlID = ?1 AND state != 'left'
       AND (state = 'here' AND departure <= ?2 AND NOT (isDnd AND departure = ?2) OR state = 'expected' AND arrival <= ?2)
     ORDER BY state = 'expected'`,
    quorlID,
    day,
  )
  const moving = open.filter(stay =>
    stay.state === 'here'
      ? leavesAt(stay, timezone) <= now
      : stay.arrival < day || (stay.isReady && stay.eta * minute <= seconds),
  )
  for (const stay of moving) {
    if (stay.state === 'here') guestLeft(db, stay, leavesAt(stay, timezone))
    else guestCame(db, stay, cameAt(stay, timezone))
  }
  return moving.length > 0
}

/** What the front desk wrote about somebody who left a year ago is nobody's business any more. A few at a time. */
export const forgetGuests = (db: Database) =>
  db.run(
    'DELETE FROM stays WHERE ID IN (SELECT ID FROM stays WHERE arrival < ?1 AND departure < ?1 LIMIT 1000)',
    unixNow() / (24 * hour) - 365,
  )
