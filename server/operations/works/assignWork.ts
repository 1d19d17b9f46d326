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

/** Returns the text of a notification about several rooms: their names. If there is only one, its title is enough. */
export function textForRooms(names: string[]): string {
  return names.length > 1 ? excerpt([...new Set(names)].join(', ')) : ''
}

/**
 * Removes a work from the notifications that are about several works (`notifiedWorks`). They then open the next of these
 * works, or end if there is none. `condition` limits the notifications.
 */
function removeFromSharedNotifications(db: Database, workID: number, condition: string) {
  const notifications = db.all<{ ID: number; userID: number }>(
    `SELECT notifications.ID, notifications.userID
     FROM notifiedWorks JOIN notifications ON notifications.ID = notificationID JOIN works ON works.ID = workID
     WHERE workID = ? AND isOpen = 1 AND ${condition}`,
    workID,
  )
  for (const { ID, userID } of notifications) {
    db.run('DELETE FROM notifiedWorks WHERE notificationID = ? AND workID = ?', ID, workID)
    const remainingWorks = remainingWorksOf(db, ID, workID)
    const [nextWork] = remainingWorks
    if (nextWork) {
      const text = textForRooms(remainingWorks.map(({ name }) => name))
      db.update('notifications', ID, { entryID: nextWork.ID, text })
    } else {
      db.update('notifications', ID, { isOpen: 0 })
    }
    invalidateNotifications(db, JSON.stringify([userID]))
  }
}

/**
 * Returns the works that a notification is still about after one of them was removed. Leaves out those that were
 * finished before they were assigned, and those of past days: only work in progress moves to a new day.
 */
const remainingWorksOf = (db: Database, notificationID: number, removedWorkID: number) =>
  db.all<{ ID: number; name: string }>(
    `SELECT works.ID, workUnits.name
     FROM notifiedWorks JOIN notifications ON notifications.ID = notificationID
       JOIN works ON works.ID = workID JOIN workUnits ON workUnits.ID = unitID
     WHERE notificationID = ? AND (action = 'takeOff' OR status NOT IN ('inspection_pending', 'done', 'inactive'))
       AND day >= (SELECT day FROM works WHERE ID = ?)
     ORDER BY works.ID`,
    notificationID,
    removedWorkID,
  )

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
 * Ends the notifications that requested an action on this work. Those about several works stay for the others. "No
 * longer yours" stays until the user has the work again.
 */
export function resolveWorkNotifications(db: Database, workID: number) {
  // Do this first: the notifications that stay for other works then no longer have this one as their entry.
  removeFromSharedNotifications(db, workID, "(action != 'takeOff' OR notifications.userID = works.userID)")
  resolveWorkRequests(
    db,
    "entryID = ? AND (action != 'takeOff' OR userID = (SELECT works.userID FROM works WHERE works.ID = entryID))",
    workID,
  )
}

/**
 * Deletes a work, and ends its notifications. Those about several works stay for the others, which nobody would see if
 * they still opened the deleted one.
 */
export function deleteWork(db: Database, workID: number) {
  removeFromSharedNotifications(db, workID, 'true')
  resolveWorkRequests(db, 'entryID = ?', workID)
  db.run('DELETE FROM works WHERE ID = ?', workID)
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
