import type { RoomStates } from '../../../api/roomStates.ts'
import type { Database } from '../../core/data/database.ts'
import { productsOf } from '../../core/org/tools.ts'
import { unitRecord } from './records.ts'
import { workAccessIn } from '../rights.ts'
import type { UnitRow } from './rows.ts'

/** Returns the states of the guest rooms at these locations, as far as the user has access to housekeeping there. */
export function roomStates(db: Database, userID: number, quorlIDs: number[], locationIDs: number[]) {
  const accessibleIDs = quorlIDs.filter(
    ID => productsOf(db, ID).includes('housekeeping') && workAccessIn(db, userID, ID, 'housekeeping').readOwn,
  )
  const rooms = db.all<UnitRow>(
    `SELECT * FROM workUnits WHERE quorlID IN (SELECT value FROM json_each(?)) AND type = 'location'
       AND objID IN (SELECT value FROM json_each(?)) AND roomType = 'room' AND isActive`,
    JSON.stringify(accessibleIDs),
    JSON.stringify(locationIDs),
  )
  return new Map(
    rooms.map((room): [number, RoomStates] => {
      const { housekeepingStatus, frontOfficeStatus, roomStatus } = unitRecord(room)
      return [room.objID, { housekeepingStatus, frontOfficeStatus, roomStatus }]
    }),
  )
}
