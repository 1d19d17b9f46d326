import type { ParkingState } from '../../../api/tasks/tasks.ts'
import type { Database } from '../../core/data/database.ts'
import { quorlOptions } from '../../core/org/people.ts'
import { HttpError } from '../../core/httpError.ts'
import { cleanHtml } from '../../entries/richText.ts'
import type { OccurrenceRow } from '../rows.ts'
import { addHistory } from './history.ts'
import { sendNotifications } from './notifications/notify.ts'
import { usersToNotify } from './notifications/taskNotifications.ts'
import { takeSnapshot } from './recipients/snapshot.ts'

/** Returns the reasons for which a hotel parks repairs, by their keys. */
export const parkingStatesOf = (db: Database, quorlID: number) =>
  (quorlOptions(db, quorlID).repairParkingStates ?? {}) as Record<string, ParkingState>

/**
 * Puts a repair on hold for one of the reasons that its hotel defines, or resumes it if `state` is empty. Also notifies
 * users.
 */
export function park(
  db: Database,
  occurrence: OccurrenceRow,
  userID: number,
  request: { state: string; reason: string },
) {
  const { state } = request
  const reason = cleanHtml(request.reason)
  const states = parkingStatesOf(db, occurrence.quorlID)
  if (state && !Object.hasOwn(states, state)) throw new HttpError(400, 'This no longer exists.')
  if (state === occurrence.secondaryState && reason === occurrence.parkingReason) return
  db.transaction(() => {
    db.update('taskDays', occurrence.eventID, { secondaryState: state, parkingReason: state ? reason : '' }, 'eventID')
    const action = state ? 'park' : 'unpark'
    const text = [states[state]?.label, reason].filter(Boolean).join(': ')
    // Keep the reason in the history: it may contain order numbers and prices, which are needed long after the spare
    // part has arrived.
    addHistory(db, occurrence, { userID, action, target: 'global', result: text }, occurrence.state)
    sendNotifications(db, occurrence, { userID, text }, [
      { type: 'notify', action, people: usersToNotify(takeSnapshot(db, occurrence), 'stateChange') },
      { type: 'record', action },
    ])
  })
}

/** Resumes a parked task because a user works on it, unless it was parked after `time`. */
export function resumeParked(db: Database, { eventID, secondaryState }: OccurrenceRow, time: number) {
  const isParked = secondaryState !== ''
  if (!isParked) return
  const wasParkedLater = db.get(
    `SELECT 1 FROM taskHistory WHERE eventID = ? AND action = 'park' AND createTime > ?`,
    eventID,
    time,
  )
  if (wasParkedLater) return
  db.update('taskDays', eventID, { secondaryState: '', parkingReason: '' }, 'eventID')
}
