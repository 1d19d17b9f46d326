import type { Database } from '../core/data/database.ts'
import type { Routines } from './arrangeGroups.ts'

/** What a work counts. Inspecting a room takes a fifth of the time that cleaning it takes. */
export const usualCredits = { checkout: 10, stay: 5, suite: 6, inspection: 2, evening: 2, area: 8 }

/** What is usually done in such a room, and what it counts. */
export function addKind(
  db: Database,
  quorlID: number,
  name: string,
  isCommon: boolean,
  { clean, inspect }: Routines,
): number {
  const taskFor = isCommon ? 'commonAreas' : 'guestRooms'
  const roomTypeID = db.insert('roomTypes', { quorlID, flavour: 'housekeeping', name, taskFor })
  const rules = (routineID: number, credits: Record<string, number>) => {
    const settingGroupID = db.insert('settingGroups', { roomTypeID, routineID })
    for (const [settingCondition, count] of Object.entries(credits)) {
      db.insert('workSettings', { settingGroupID, settingCondition, credits: count, priority: 5 })
    }
  }
  const { checkout, stay, suite, inspection, area } = usualCredits
  if (isCommon) {
    rules(clean, { commonArea: area })
    return roomTypeID
  }
  const more = /suite|apartment/i.test(name) ? suite : 0
  rules(clean, { checkout: checkout + more, stay: stay + more, checkin: 0 })
  rules(inspect, { checkout: inspection, stay: inspection })
  return roomTypeID
}

const kindOf = (db: Database, unitID: number) =>
  db.get<{ roomTypeID: number }>(
    `SELECT roomTypeID FROM roomTypeUnits JOIN roomTypes ON roomTypes.ID = roomTypeID
     WHERE unitID = ? AND flavour = 'housekeeping'`,
    unitID,
  )?.roomTypeID

/** A new kind may be one that is called otherwise now. It begins with the minibars and labels that this room had. */
export function takeOver(db: Database, roomTypeID: number, unitID: number) {
  const former = kindOf(db, unitID)
  if (!former) return
  db.run(
    'INSERT INTO minibarRooms (typeID, roomTypeID) SELECT typeID, ? FROM minibarRooms WHERE roomTypeID = ?',
    roomTypeID,
    former,
  )
  db.run(
    `UPDATE workLabels SET roomTypes = json_insert(roomTypes, '$[#]', ?)
     WHERE ? IN (SELECT value FROM json_each(roomTypes))`,
    roomTypeID,
    former,
  )
}

/** Its work of today goes along. */
export function giveKind(db: Database, unitID: number, roomTypeID: number, today: number) {
  const former = kindOf(db, unitID)
  if (former === roomTypeID) return
  db.insert('roomTypeUnits', { roomTypeID, unitID })
  if (!former) return
  db.run('DELETE FROM roomTypeUnits WHERE roomTypeID = ? AND unitID = ?', former, unitID)
  db.run(
    'UPDATE works SET roomTypeID = ? WHERE unitID = ? AND roomTypeID = ? AND day >= ?',
    roomTypeID,
    unitID,
    former,
    today,
  )
}
