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
  const activityOf = (action: ActionType, mayRead: boolean) => {
    // If every recipient has a checklist of their own, the problems in it are private, too.
    const isPrivate = !mayRead && isCompletion(action) && optionsOf(occurrence).finishType === 'all'
    return { entry, action: isPrivate ? 'do' : action, userID, hasWaited, text: mayRead ? shownText : '' }
  }
  for (const notification of notifications) {
    const { type } = notification
    if (type === 'record') recordActivity(db, activityOf(notification.action, !mayReadText))
    else if (type === 'resolve') resolveNotifications(db, entry, notification)
    else if (type === 'resolveRequests') resolveActionRequests(db, entry, notification)
    else if (type === 'remove') {
      const { action, people, known } = notification
      notifyRemoved(db, entry, action, userID, people, notificationHead(known))
    } else {
      const { action, people, notifiesActor } = notification
      const send = type === 'request' ? requestAction : notify
      for (const [mayRead, readers] of Map.groupBy(people, person => !mayReadText || mayReadText(person))) {
        send(db, { ...activityOf(action, mayRead), notifiesActor }, readers)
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
