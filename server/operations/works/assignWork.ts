import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { invalidateNotifications } from '../../entries/notifications/notify.ts'
import { excerpt } from '../../entries/richText.ts'

/** SQL: works that others can do when the assignee goes home, including paused ones. */
export const isReassignableSql = "status IN ('open', 'waiting', 'delay', 'rework', 'failed', 'paused')"

/** Returns the user to whom a work was assigned at that time. */
export function assigneeAt(db: Database, workID: number, time: number): number | undefined {
  const assignment = db.get<{ userID: number | null }>(
    'SELECT userID FROM workAssignments WHERE workID = ? AND createTime <= ? ORDER BY ID DESC LIMIT 1',
    workID,
    time,
  )
  return assignment?.userID ?? undefined
}

interface SharedNotification {
  ID: number
  userID: number
  timestamp: number
}
interface NamedWork {
  ID: number
  name: string
}

/**
 * A notification tells a user that several rooms were assigned to them. Keeps it for the rooms that they still have to
 * do.
 */
function keepAssignedNotification(db: Database, workID: number) {
  const notifications = db.all<SharedNotification>(
    `SELECT notifications.ID, notifications.userID, timestamp
     FROM workAssignments AS given CROSS JOIN notifications INDEXED BY openNotifications
       ON notifications.userID = given.userID AND timestamp = createTime
     WHERE workID = ? AND kind = 'workGroup' AND action = 'assign' AND isOpen = 1 AND text != ''`,
    workID,
  )
  for (const notification of notifications) {
    const otherWorks = db.all<NamedWork>(
      `SELECT works.ID, name FROM works JOIN workAssignments ON workID = works.ID JOIN workUnits ON workUnits.ID = unitID
       WHERE works.userID = ?1 AND works.ID != ?2 AND day = (SELECT day FROM works WHERE ID = ?2) AND createTime = ?3
         AND status NOT IN ('inspection_pending', 'done', 'inactive')
       ORDER BY works.ID`,
      notification.userID,
      workID,
      notification.timestamp,
    )
    limitNotificationTo(db, notification, otherWorks)
  }
}

/**
 * A user has a notification that several rooms were taken from them. If one of these rooms is assigned back, keeps the
 * notification for the others.
 */
function keepLostNotification(db: Database, workID: number) {
  const notifications = db.all<SharedNotification>(
    `SELECT notifications.ID, notifications.userID, timestamp FROM works JOIN notifications USING (userID)
     WHERE works.ID = ? AND kind = 'workGroup' AND action = 'takeOff' AND isOpen = 1 AND text != ''`,
    workID,
  )
  for (const notification of notifications) {
    const otherWorks = db.all<NamedWork>(
      `SELECT works.ID, name FROM works AS back JOIN works USING (quorlID, flavour, day)
         JOIN workAssignments AS taken ON taken.workID = works.ID JOIN workUnits ON workUnits.ID = works.unitID
       WHERE back.ID = ?2 AND works.userID IS NOT ?1 AND taken.createTime = ?3 AND ?1 = (
         SELECT userID FROM workAssignments WHERE workID = works.ID AND ID < taken.ID ORDER BY ID DESC LIMIT 1)
       ORDER BY works.ID`,
      notification.userID,
      workID,
      notification.timestamp,
    )
    limitNotificationTo(db, notification, otherWorks)
  }
}

/**
 * A notification tells managers that several rooms are unassigned. If one of these rooms is assigned, keeps the
 * notification for the others.
 */
function keepUnassignedNotification(db: Database, workID: number) {
  const [lastAssignment, previousAssignment] = db.all<{ userID: number | null; createTime: number }>(
    'SELECT userID, createTime FROM workAssignments WHERE workID = ? ORDER BY ID DESC LIMIT 2',
    workID,
  )
  const isUnassigned = lastAssignment?.userID === null
  if (!isUnassigned || !previousAssignment) return
  const otherWorks = db.all<NamedWork>(
    `SELECT works.ID, name FROM works AS given JOIN works USING (quorlID, flavour, day)
       JOIN workAssignments AS taken ON taken.workID = works.ID JOIN workUnits ON workUnits.ID = works.unitID
     WHERE given.ID = ?1 AND works.ID != ?1 AND works.userID IS NULL AND works.${isReassignableSql}
       AND taken.createTime = ?3 AND ?2 = (
         SELECT userID FROM workAssignments WHERE workID = works.ID AND ID < taken.ID ORDER BY ID DESC LIMIT 1)
     ORDER BY works.ID`,
    workID,
    previousAssignment.userID,
    lastAssignment.createTime,
  )
  if (!otherWorks.length) return
  const notifications = db.all<{ userID: number }>(
    `UPDATE notifications SET entryID = ?, text = ?
     WHERE kind = 'workGroup' AND dayID = 0 AND entryID IN (SELECT value FROM json_each(?))
       AND action = 'cancel' AND createrID = ? AND timestamp = ? AND isOpen = 1 RETURNING userID`,
    otherWorks[0]!.ID,
    namesOf(otherWorks),
    JSON.stringify([workID, ...otherWorks.map(({ ID }) => ID)]),
    previousAssignment.userID,
    lastAssignment.createTime,
  )
  if (notifications.length) invalidateNotifications(db, JSON.stringify(notifications.map(({ userID }) => userID)))
}

/** Returns the names of all rooms for a notification that several works share. The notification opens the first one. */
function namesOf(works: NamedWork[]): string {
  if (works.length <= 1) return ''
  const names = new Set(works.map(({ name }) => name))
  return excerpt([...names].join(', '))
}

/** Limits a notification about several works to these. If there are none, the notification is ended afterwards. */
function limitNotificationTo(db: Database, { ID, userID }: SharedNotification, works: NamedWork[]) {
  if (works.length) db.update('notifications', ID, { entryID: works[0]!.ID, text: namesOf(works) })
  invalidateNotifications(db, JSON.stringify([userID]))
}

/** Ends notifications that requested an action in a room, because it was reassigned or its day has ended. */
export function resolveWorkRequests(db: Database, condition: string, ...values: number[]) {
  const recipients = db.all<{ userID: number }>(
    `UPDATE notifications SET isOpen = 0
     WHERE kind = 'workGroup' AND isAsked = 1 AND action != 'mention' AND isOpen = 1 AND ${condition} RETURNING userID`,
    ...values,
  )
  if (recipients.length) invalidateNotifications(db, JSON.stringify(recipients.map(({ userID }) => userID)))
}

/**
 * Ends the notifications that requested an action on this work. Only "no longer yours" stays, until the user has the
 * work again.
 */
export function resolveWorkNotifications(db: Database, workID: number) {
  keepAssignedNotification(db, workID)
  keepLostNotification(db, workID)
  keepUnassignedNotification(db, workID)
  resolveWorkRequests(
    db,
    "entryID = ? AND (action != 'takeOff' OR userID = (SELECT works.userID FROM works WHERE works.ID = entryID))",
    workID,
  )
}

/**
 * Assigns a work, or unassigns it if `userID` is null. Never do this elsewhere: this also records the history, since a
 * work only contains its current assignee.
 */
export function assignWork(
  db: Database,
  workID: number,
  userID: number | null,
  { isHandedOver = true, time = unixNow() } = {},
) {
  db.update('works', workID, { userID, isHandedOver: isHandedOver ? 1 : 0 })
  resolveWorkNotifications(db, workID)
  db.insert('workAssignments', { workID, userID, createTime: time })
}
