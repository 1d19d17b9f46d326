import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { invalidateTotals } from './quorlDays.ts'
import type { UnitRow } from './rows.ts'

/** The state of a room that users and the front desk change. */
export type RoomState = Pick<UnitRow, 'housekeepingStatus' | 'frontOfficeStatus' | 'isDnd' | 'lastUse' | 'beforeNight'>

/** Events in the history of a room. Each is recorded when its condition becomes true. */
const events: [name: string, isTrue: (room: RoomState) => boolean][] = [
  ['came', room => room.frontOfficeStatus === 'occupied'],
  ['left', room => room.frontOfficeStatus !== 'occupied'],
  ['dnd', room => room.isDnd === 1],
  ['dndOver', room => room.isDnd === 0],
  ['clean', room => room.housekeepingStatus === 'clean' || room.housekeepingStatus === 'inspected'],
  ['inspected', room => room.housekeepingStatus === 'inspected'],
]

/**
 * Changes the state of a room. Never change it elsewhere: this also records the history (`roomEvents`), since a room
 * only contains its current state.
 */
export function changeRoom(db: Database, unit: UnitRow, changes: Partial<RoomState>, time = unixNow()) {
  // After any other change, the state before the night must not be restored any more.
  db.update('workUnits', unit.ID, { beforeNight: null, ...changes })
  const newState = { ...unit, ...changes }
  const newEvents = events.filter(([, isTrue]) => isTrue(newState) && !isTrue(unit))
  for (const [event] of newEvents) db.insert('roomEvents', { unitID: unit.ID, event, createTime: time })
  if (newEvents.length) invalidateTotals(db, unit.quorlID, time)
}

/** Restores the state that the room had before the night, because nobody slept in it after all. Records no cleaning. */
export const undoNightUse = (db: Database, { ID, beforeNight }: UnitRow) =>
  db.update('workUnits', ID, { housekeepingStatus: beforeNight, beforeNight: null })
