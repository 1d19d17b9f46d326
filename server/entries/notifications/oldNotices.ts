import type { FastifyInstance } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { everyMinute } from '../../core/time/everyMinute.ts'
import { day, unixNow } from '../../core/time/time.ts'

const keptFor = 365 * day
const atOnce = 1000

/** Of the notices behind this one, deletes the oldest that were read. Gives the last one that it has looked at. */
export function forgetRead(db: Database, last: number): number {
  const { ID } = db.get<{ ID: number | null }>(
    `SELECT max(ID) AS ID FROM (SELECT ID, timestamp FROM notifications WHERE ID > ? ORDER BY ID LIMIT ${atOnce})
     WHERE timestamp < ?`,
    last,
    unixNow() - keptFor,
  )!
  if (!ID) return last
  const { changes } = db.run('DELETE FROM notifications WHERE ID > ? AND ID <= ? AND isOpen = 0', last, ID)
  if (changes)
    db.run(`DELETE FROM goneEntries
            WHERE ID NOT IN (SELECT entryID FROM notifications WHERE kind = 'gone')`)
  return ID
}

/**
 * Whoever comes back for another season finds what is new, not what she had left unread in the last one. Where somebody has only
 * been taken for one who left, she still has to hear of the last days.
 */
export const closeForLeavers = (db: Database) =>
  db.run(
    `UPDATE notifications SET isOpen = 0 WHERE ID IN (
       SELECT ID FROM notifications INDEXED BY openNotifications
       WHERE isOpen = 1 AND isAsked = 0 AND timestamp < ? AND userID IN (
         SELECT userID FROM memberships GROUP BY userID HAVING max(isActivated != '0') = 0)
       LIMIT ${atOnce})`,
    unixNow() - 30 * day,
  )

/** What people have read goes after a year. */
export function oldNotices(app: FastifyInstance) {
  // Those that nobody has opened stay, and needn't be looked at each time.
  let last = 0
  everyMinute(app, 'Forgetting old notices', () => {
    closeForLeavers(app.db)
    last = forgetRead(app.db, last)
  })
}
