import type { Database } from '../../../core/data/database.ts'
import { isCompletion, type ActionType } from '../../../entries/notifications/actionTypes.ts'
import {
  notify,
  recordActivity,
  requestAction,
  resolveActionRequests,
  resolveNotifications,
} from '../../../entries/notifications/notify.ts'
import { notifyRemoved } from '../../../entries/notifications/tombstones.ts'
import { beginning } from '../../../entries/richText.ts'
import { notificationHead, optionsOf, taskRef, type OccurrenceRow } from '../../rows.ts'
import { takeSnapshot, type TaskChange } from '../recipients/snapshot.ts'
import { taskNotifications, type Cause, type TaskNotification } from './taskNotifications.ts'

/** What the notifications of a change have in common. */
interface News {
  /** The user who made the change. */
  userID: number
  /** HTML */
  text?: string
  /** Whether a user may read the text. Undefined if everybody may. */
  mayReadText?: (userID: number) => boolean
  hasWaited?: boolean
}

/** Sends and resolves these notifications, one after the other. */
export function sendNotifications(
  db: Database,
  occurrence: OccurrenceRow,
  { userID, text = '', mayReadText, hasWaited }: News,
  notifications: TaskNotification[],
) {
  const entry = { ...taskRef(occurrence), quorlID: occurrence.quorlID }
  const shownText = beginning(text)
  /** Returns the notification for users who may read the text, or for those who may not. */
  const activityOf = (action: ActionType, mayRead: boolean) => {
    if (mayRead) return { entry, action, userID, hasWaited, text: shownText }
    // If every recipient has a checklist of their own, the problems in it are private, too.
    const hidesProblems = isCompletion(action) && optionsOf(occurrence).finishType === 'all'
    return { entry, action: hidesProblems ? 'do' : action, userID, hasWaited, text: '' }
  }
  for (const notification of notifications) {
    switch (notification.type) {
      case 'record':
        // Everybody in the hotel sees the activity stream, so it has no text that only some may read.
        recordActivity(db, activityOf(notification.action, !mayReadText))
        break
      case 'resolve':
        resolveNotifications(db, entry, notification)
        break
      case 'resolveRequests':
        resolveActionRequests(db, entry, notification)
        break
      case 'remove': {
        const { action, people, known } = notification
        notifyRemoved(db, entry, action, userID, people, notificationHead(known))
        break
      }
      case 'request':
      case 'notify': {
        const { type, action, people, notifiesActor } = notification
        const send = type === 'request' ? requestAction : notify
        const readers = Map.groupBy(people, person => !mayReadText || mayReadText(person))
        for (const [mayRead, sameReaders] of readers) {
          send(db, { ...activityOf(action, mayRead), notifiesActor }, sameReaders)
        }
      }
    }
  }
}

/** Notifies users of a change to a task, by the rules in `taskNotifications()`. */
export const notifyOfChange = (db: Database, change: TaskChange, cause: Cause, news: News) =>
  sendNotifications(db, change.after.occurrence, news, taskNotifications(change, cause))

export const notifyOfNewTask = (db: Database, occurrence: OccurrenceRow, userID: number) =>
  notifyOfChange(
    db,
    { after: takeSnapshot(db, occurrence) },
    { type: 'add', isWanted: true },
    { userID, text: occurrence.text },
  )
