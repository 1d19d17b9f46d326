import { activeRecipientsOf, isOpen, type TaskProgress } from '../../../../api/tasks/taskStates.ts'
import type { Database } from '../../../core/data/database.ts'
import { HttpError } from '../../../core/httpError.ts'
import { unixNow } from '../../../core/time/time.ts'
import { invalidAction } from '../../actions.ts'
import { usersForTask } from '../../people.ts'
import { rightsOn } from '../../rights.ts'
import { recipientsOf, taskProgress, type OccurrenceRow } from '../../rows.ts'
import { sendNotifications } from './notify.ts'

const minIntervalSeconds = 10

/**
 * Reminds recipients of a task, only once if the user taps twice. Throws if none of them works here any more, so that
 * the user doesn't wait in vain.
 */
export function remindTaskRecipients(db: Database, occurrence: OccurrenceRow, userID: number, people: number[]) {
  const haveAllLeft = people.length > 0 && usersForTask(db, occurrence, { user: people }).length === 0
  if (haveAllLeft) throw new HttpError(409, 'No longer works here')
  const reminded = db.all<{ userID: number }>(
    `SELECT userID FROM notifications
     WHERE kind = 'task' AND entryID = ? AND dayID = ? AND action = 'remind' AND createrID = ? AND timestamp > ?`,
    occurrence.taskID,
    occurrence.dayID,
    userID,
    unixNow() - minIntervalSeconds,
  )
  const remindedUsers = new Set(reminded.map(reminder => reminder.userID))
  const usersToRemind = people.filter(person => !remindedUsers.has(person))
  if (!usersToRemind.length) return
  sendNotifications(db, occurrence, { userID }, [
    { type: 'request', action: 'remind', people: usersToRemind },
    { type: 'record', action: 'remind' },
  ])
}

/** Returns the recipients who still have something to do. */
export const openRecipients = (progress: TaskProgress): number[] =>
  activeRecipientsOf(progress)
    .filter(isOpen)
    .map(recipient => recipient.userID)

/** Reminds all recipients who still have something to do. Call this inside a transaction. */
export function remindAll(db: Database, occurrence: OccurrenceRow, userID: number) {
  if (!rightsOn(db, occurrence, userID).manage || occurrence.state === 'done') throw invalidAction()
  const progress = taskProgress(occurrence, recipientsOf(db, [occurrence.eventID]))
  remindTaskRecipients(db, occurrence, userID, openRecipients(progress))
}
