import type { FastifyInstance } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'

const retentionSeconds = 365 * secondsPerDay
const batchSize = 1000

/** Deletes the oldest read notifications with an ID above `last`, in batches. Returns the last ID that was checked. */
export function deleteOldNotifications(db: Database, last: number): number {
  const { ID } = db.get<{ ID: number | null }>(
    `SELECT max(ID) AS ID FROM (SELECT ID, timestamp FROM notifications WHERE ID > ? ORDER BY ID LIMIT ${batchSize})
     WHERE timestamp < ?`,
    last,
    unixNow() - retentionSeconds,
  )!
  if (!ID) return last
  const { changes } = db.run('DELETE FROM notifications WHERE ID > ? AND ID <= ? AND isOpen = 0', last, ID)
  // The tombstone of an entry is only needed as long as there is a notification about it.
  if (changes) {
    db.run("DELETE FROM goneEntries WHERE ID NOT IN (SELECT entryID FROM notifications WHERE kind = 'gone')")
  }
  return ID
}

/**
 * Marks old notifications of former members as read, so that seasonal staff find only new ones when they return. Those
 * of the last 30 days stay, in case somebody was deactivated by mistake.
 */
export const resolveForFormerMembers = (db: Database) =>
  db.run(
    `UPDATE notifications SET isOpen = 0 WHERE ID IN (
       SELECT ID FROM notifications INDEXED BY openNotifications
       WHERE isOpen = 1 AND isAsked = 0 AND timestamp < ? AND userID IN (
         SELECT userID FROM memberships GROUP BY userID HAVING max(isActivated != '0') = 0)
       LIMIT ${batchSize})`,
    unixNow() - 30 * secondsPerDay,
  )

/** Scheduled job that cleans up old notifications. */
export function cleanUpNotifications(app: FastifyInstance) {
  // ID of the last checked notification. Unread ones stay, and needn't be checked again each time.
  let last = 0
  everyMinute(app, 'Cleaning up notifications', () => {
    resolveForFormerMembers(app.db)
    last = deleteOldNotifications(app.db, last)
  })
}
