import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { countAnew } from './quorlDays.ts'
import type { UnitRow } from './rows.ts'

type RoomState = Pick<UnitRow, 'housekeepingStatus' | 'frontOfficeStatus' | 'isDnd' | 'lastUse' | 'beforeNight'>

/** What is kept as soon as it is true of a room. */
const events: [name: string, isTrue: (room: RoomState) => boolean][] = [
  ['came', room => room.frontOfficeStatus === 'occupied'],
  ['left', room => room.frontOfficeStatus !== 'occupied'],
  ['dnd', room => room.isDnd === 1],
  ['dndOver', room => room.isDnd === 0],
  ['clean', room => room.housekeepingStatus === 'clean' || room.housekeepingStatus === 'inspected'],
  ['inspected', room => room.housekeepingStatus === 'inspected'],
]

/**
 * Gives a room another state. Rooms change nowhere else: they only know how they are now, not when a guest left, or
 * wanted to be left alone.
 */
export function changeRoom(db: Database, unit: UnitRow, changes: Partial<RoomState>, time = unixNow()) {
  // Whatever happens in a room is newer than the night.
  db.update('workUnits', unit.ID, { beforeNight: null, ...changes })
  const changed = { ...unit, ...changes }
  const happened = events.filter(([, isTrue]) => isTrue(changed) && !isTrue(unit))
  for (const [event] of happened) db.insert('roomEvents', { unitID: unit.ID, event, createTime: time })
  if (happened.length) countAnew(db, unit.quorlID, time)
}

/** Nobody slept there after all. The room is as it was, and nobody has cleaned it for that. */
export const takeBackNight = (db: Database, { ID, beforeNight }: UnitRow) =>
  db.update('workUnits', ID, { housekeepingStatus: beforeNight, beforeNight: null })
