import type { ParkingState } from '../../../api/tasks/tasks.ts'
import type { Database } from '../../core/data/database.ts'
import { quorlOptions } from '../../core/house/people.ts'
import { Refusal } from '../../core/refusal.ts'
import { cleanHtml } from '../../entries/richText.ts'
import type { DayRow } from '../rows.ts'
import { addHistory } from './history.ts'
import { involvedIn, peopleToTell, tell } from './tell.ts'

/** The reasons for which a hotel puts repairs on hold, by their keys. */
export const parkingStatesOf = (db: Database, quorlID: number) =>
  (quorlOptions(db, quorlID).repairParkingStates ?? {}) as Record<string, ParkingState>

/** Puts an entry on hold, in one of the ways that its hotel knows, or without one takes it up again. */
export function park(db: Database, day: DayRow, userID: number, wish: { state: string; reason: string }) {
  const { state } = wish
  const reason = cleanHtml(wish.reason)
  const states = parkingStatesOf(db, day.quorlID)
  if (state && !Object.hasOwn(states, state)) throw new Refusal(400, 'This no longer exists.')
  if (state === day.secondaryState && reason === day.parkingReason) return
  db.transaction(() => {
    db.update('taskDays', day.eventID, { secondaryState: state, parkingReason: state ? reason : '' }, 'eventID')
    const action = state ? 'park' : 'unpark'
    const text = [states[state]?.label, reason].filter(Boolean).join(': ')
    // Order numbers and prices stand there: they are looked for long after the part has come.
    addHistory(db, day, { userID, action, target: 'global', result: text }, day.state)
    tell(db, day, { action, userID, text }, peopleToTell(db, involvedIn(db, day), 'stateChange'))
  })
}

/** Whoever is at it has taken it up again, unless somebody has put it on hold since that `time`. */
export function endParking(db: Database, { eventID, secondaryState }: DayRow, time: number) {
  const isParkedSince = () =>
    db.get(`SELECT 1 FROM taskHistory WHERE eventID = ? AND action = 'park' AND createTime > ?`, eventID, time)
  if (secondaryState && !isParkedSince()) {
    db.update('taskDays', eventID, { secondaryState: '', parkingReason: '' }, 'eventID')
  }
}
