import type { Database } from '../core/data/database.ts'
import type { Routines } from './importGroups.ts'

/** The credits of each kind of work. Inspecting a room takes a fifth of the time of cleaning it. */
export const defaultRoomCredits = { checkout: 10, stay: 5, suite: 6, inspection: 2, evening: 2, area: 8 }

/** Adds a room type with its default work and credits. Returns its ID. */
export function addRoomType(
  db: Database,
  quorlID: number,
  name: string,
  isCommon: boolean,
  { clean, inspect }: Routines,
): number {
  const taskFor = isCommon ? 'commonAreas' : 'guestRooms'
  const roomTypeID = db.insert('roomTypes', { quorlID, flavour: 'housekeeping', name, taskFor })
  const { checkout, stay, suite, inspection, area } = defaultRoomCredits
  if (isCommon) {
    addCreditRules(db, roomTypeID, clean, { commonArea: area })
    return roomTypeID
  }
  const suiteCredits = /suite|apartment/i.test(name) ? suite : 0
  const cleaningCredits = { checkout: checkout + suiteCredits, stay: stay + suiteCredits, checkin: 0 }
  addCreditRules(db, roomTypeID, clean, cleaningCredits)
  addCreditRules(db, roomTypeID, inspect, { checkout: inspection, stay: inspection })
  return roomTypeID
}

/** Sets the credits of a routine for each state of a room, such as "checkout". */
function addCreditRules(db: Database, roomTypeID: number, routineID: number, creditsByState: Record<string, number>) {
  const settingGroupID = db.insert('settingGroups', { roomTypeID, routineID })
  for (const [settingCondition, credits] of Object.entries(creditsByState)) {
    db.insert('workSettings', { settingGroupID, settingCondition, credits, priority: 5 })
  }
}

const roomTypeOf = (db: Database, unitID: number) =>
  db.get<{ roomTypeID: number }>(
    `SELECT roomTypeID FROM roomTypeUnits JOIN roomTypes ON roomTypes.ID = roomTypeID
     WHERE unitID = ? AND flavour = 'housekeeping'`,
    unitID,
  )?.roomTypeID

/**
 * Copies the minibars and labels of a room's current type to a new type, since that may be the same type with a new
 * name.
 */
export function copyEquipment(db: Database, roomTypeID: number, unitID: number) {
  const previousTypeID = roomTypeOf(db, unitID)
  if (!previousTypeID) return
  db.run(
    'INSERT INTO minibarRooms (typeID, roomTypeID) SELECT typeID, ? FROM minibarRooms WHERE roomTypeID = ?',
    roomTypeID,
    previousTypeID,
  )
  db.run(
    `UPDATE workLabels SET roomTypes = json_insert(roomTypes, '$[#]', ?)
     WHERE ? IN (SELECT value FROM json_each(roomTypes))`,
    roomTypeID,
    previousTypeID,
  )
}

/** Changes the type of a room, also for its work from today on. */
export function setRoomType(db: Database, unitID: number, roomTypeID: number, today: number) {
  const previousTypeID = roomTypeOf(db, unitID)
  if (previousTypeID === roomTypeID) return
  db.insert('roomTypeUnits', { roomTypeID, unitID })
  if (!previousTypeID) return
  db.run('DELETE FROM roomTypeUnits WHERE roomTypeID = ? AND unitID = ?', previousTypeID, unitID)
  db.run(
    'UPDATE works SET roomTypeID = ? WHERE unitID = ? AND roomTypeID = ? AND day >= ?',
    roomTypeID,
    unitID,
    previousTypeID,
    today,
  )
}
