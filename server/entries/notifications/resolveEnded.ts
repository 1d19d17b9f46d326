import type { Database } from '../../core/data/database.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { entryKinds } from '../entryKinds.ts'
import { resolveNotifications, moveNotificationsToOccurrence } from './notify.ts'

/** Resolves the notifications on entries that have ended. */
export function resolveEnded(db: Database) {
  const now = unixNow()
  // Begin a minute before the last run, which may have missed entries that ended in the same second.
  const since = db.get<{ time: number }>('SELECT time FROM noticesEndedUntil')!.time - secondsPerMinute
  const endedEntries = entryKinds().flatMap(kind => {
    const entries = kind.ended?.(db, since, now) ?? []
    return entries.map(entry => ({ ...entry, kind: kind.name }))
  })
  db.transaction(() => {
    for (const { actions, next, ...entryRef } of endedEntries) {
      // Keep the notification for the next occurrence, since recipients who were absent on the first day may not have
      // read it yet.
      if (next) moveNotificationsToOccurrence(db, entryRef, next)
      resolveNotifications(db, entryRef, { actions })
    }
    db.run('UPDATE noticesEndedUntil SET time = ?', now)
  })
}
