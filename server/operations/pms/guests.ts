import { isToDo } from '../../../api/works/steps.ts'
import type { Database } from '../../core/data/database.ts'
import { hour, unixNow } from '../../core/time/time.ts'
import { changeRoom } from '../changeRoom.ts'
import { roomIsFree } from '../changing.ts'
import { dayIn, plansChanged } from '../planning/planDay.ts'
import { findUnit, worksInRoom } from '../rows.ts'

export interface Stay {
  ID: number
  unitID: number
}

/** Somebody has moved in. */
export const guestCame = (db: Database, { ID, unitID }: Stay, time = unixNow()) =>
  db.transaction(() => {
    db.run("UPDATE stays SET state = 'here' WHERE ID = ?", ID)
    changeRoom(db, findUnit(db, unitID)!, { frontOfficeStatus: 'occupied' }, time)
  })

/** Somebody has given back the key: her room can be cleaned. */
export const guestLeft = (db: Database, { ID, unitID }: Stay, time = unixNow()) =>
  db.transaction(() => {
    const { quorlID } = findUnit(db, unitID)!
    const day = dayIn(db, quorlID, time)
    // Whatever she had booked.
    db.run("UPDATE stays SET state = 'left', departure = ? WHERE ID = ?", day, ID)
    roomIsFree(db, unitID, day, time)
    // Mostly her departure was awaited, and its cleaning is planned.
    const isPlanned = worksInRoom(db, unitID, day).some(
      ({ routineType, status, conditions }) =>
        routineType === 'housekeeping' && isToDo(status) && conditions.includes('checkout'),
    )
    if (!isPlanned) plansChanged(db, quorlID)
  })

/** What the front desk wrote about somebody who left a year ago is nobody's business any more. A few at a time. */
export const forgetGuests = (db: Database) =>
  db.run(
    'DELETE FROM stays WHERE ID IN (SELECT ID FROM stays WHERE arrival < ?1 AND departure < ?1 LIMIT 1000)',
    unixNow() / (24 * hour) - 365,
  )
