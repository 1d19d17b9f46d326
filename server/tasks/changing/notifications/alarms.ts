import type { Database } from '../../../core/data/database.ts'
import { latestPlausibleTime, unixNow } from '../../../core/time/time.ts'
import { deadlineTypes, type ActionType } from '../../../entries/notifications/actionTypes.ts'
import { invalidateNotifications, notify } from '../../../entries/notifications/notify.ts'
import { taskRef, readOccurrences, type OccurrenceRow } from '../../rows.ts'
import { takeSnapshot, type TaskSnapshot } from '../recipients/snapshot.ts'
import { usersToAct, usersToNotify } from './taskNotifications.ts'

interface AlarmRow {
  eventID: number
  type: string
}

const usersByAlarmType: Record<string, (snapshot: TaskSnapshot) => number[]> = {
  CREATER: ({ responsible }) => responsible,
  RECIPIENTS: usersToAct,
  SUBSCRIBER: ({ observers }) => observers,
  escalation: snapshot => usersToNotify(snapshot, 'escalation'),
}

/** Scheduled job: sends the reminders of deadlines and the escalations of overdue tasks. */
export function sendDeadlineReminders(db: Database) {
  const now = unixNow()
  markAsDue(db, now)
  // Alarms that seem to have rung in the future rang too early, because the clock was ahead. Let them ring again.
  db.run('UPDATE taskAlarms SET rang = NULL WHERE rang > ?', latestPlausibleTime())
  const dueAlarms = db.all<AlarmRow>('SELECT eventID, type FROM taskAlarms WHERE rang IS NULL AND time <= ?', now)
  if (!dueAlarms.length) return
  db.transaction(() => {
    const eventIDs = new Set(dueAlarms.map(alarm => alarm.eventID))
    const occurrences = new Map(readOccurrences(db, [...eventIDs]).map(occurrence => [occurrence.eventID, occurrence]))
    for (const { eventID, type } of dueAlarms) {
      db.run('UPDATE taskAlarms SET rang = ? WHERE eventID = ? AND type = ?', unixNow(), eventID, type)
    }
    const actionOf = ({ eventID, type }: AlarmRow) => actionOfAlarm(type, occurrences.get(eventID)?.deadline ?? 0, now)
    // A user with several roles in a task is notified once.
    const alarmsByNotification = Map.groupBy(dueAlarms, alarm => `${alarm.eventID} ${actionOf(alarm)}`)
    for (const alarms of alarmsByNotification.values()) {
      const occurrence = occurrences.get(alarms[0]!.eventID)
      if (!occurrence || occurrence.state === 'done') continue
      const types = alarms.map(alarm => alarm.type)
      sendReminder(db, occurrence, actionOf(alarms[0]!), types)
    }
  })
}

function actionOfAlarm(type: string, deadline: number, now: number): ActionType {
  if (type === 'escalation') return 'escalation'
  return deadline > now ? 'deadline' : 'due'
}

/** Notifies the users of these alarms. Each type of alarm is for other users: see `usersByAlarmType`. */
function sendReminder(db: Database, occurrence: OccurrenceRow, action: ActionType, alarmTypes: string[]) {
  const entry = { ...taskRef(occurrence), quorlID: occurrence.quorlID }
  const snapshot = takeSnapshot(db, occurrence)
  const users = alarmTypes.flatMap(type => usersByAlarmType[type]?.(snapshot) ?? [])
  if (action !== 'deadline') deleteEarlierReminders(db, occurrence, users)
  notify(db, { entry, action, userID: occurrence.createrID }, users)
}

/** Turns "Due soon" notifications into "Due now" once the deadline has passed. */
function markAsDue(db: Database, now: number) {
  const changed = db.all<{ userID: number; entryID: number; dayID: number }>(
    `UPDATE notifications SET action = 'due'
     WHERE action = 'deadline' AND isOpen = 1 AND EXISTS (
       SELECT 1 FROM taskDays WHERE taskID = entryID AND taskDays.dayID = notifications.dayID AND deadline <= ?)
     RETURNING userID, entryID, dayID`,
    now,
  )
  const changedByOccurrence = Map.groupBy(changed, ({ entryID, dayID }) => `${entryID} ${dayID}`)
  for (const notifications of changedByOccurrence.values()) {
    const { entryID: taskID, dayID } = notifications[0]!
    const userIDs = notifications.map(({ userID }) => userID)
    deleteEarlierReminders(db, { taskID, dayID }, userIDs)
  }
  if (changed.length) invalidateNotifications(db, JSON.stringify(changed.map(({ userID }) => userID)))
}

/** Deletes the deadline notifications of earlier occurrences: the current one replaces them. */
const deleteEarlierReminders = (
  db: Database,
  { taskID, dayID }: Pick<OccurrenceRow, 'taskID' | 'dayID'>,
  userIDs: number[],
) =>
  deleteReminders(
    db,
    `entryID = ?1 AND dayID IN (
       SELECT earlier.dayID FROM taskDays AS earlier JOIN taskDays AS day USING (taskID)
       WHERE taskID = ?1 AND day.dayID = ?2 AND earlier.deadline < day.deadline)`,
    [taskID, dayID],
    userIDs,
  )

/**
 * Deletes deadline notifications for recipients who have completed or declined their part, or for all users if the task
 * is done.
 */
export const deleteDeadlineReminders = (db: Database, { taskID, dayID }: OccurrenceRow, userIDs?: number[]) =>
  deleteReminders(db, 'entryID = ? AND dayID = ?', [taskID, dayID], userIDs)

/** Deletes the deadline notifications that match an SQL condition with two `values`, for these users or for all. */
function deleteReminders(db: Database, condition: string, values: [number, number], userIDs?: number[]) {
  const deleted = db.all<{ userID: number }>(
    `DELETE FROM notifications
     WHERE kind = 'task' AND ${condition} AND action IN (SELECT value FROM json_each(?))
       AND (?4 IS NULL OR userID IN (SELECT value FROM json_each(?4)))
     RETURNING userID`,
    ...values,
    JSON.stringify(deadlineTypes),
    userIDs ? JSON.stringify(userIDs) : null,
  )
  if (deleted.length) invalidateNotifications(db, JSON.stringify(deleted.map(({ userID }) => userID)))
}
