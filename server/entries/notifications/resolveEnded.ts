import type { Database } from '../../core/data/database.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { entryKinds } from '../entryKinds.ts'
import { resolveNotifications, moveNotificationsToOccurrence } from './notify.ts'

/** Resolves the notifications on entries that have ended. */
export function resolveEnded(db: Database) {
  const now = unixNow()
  // Overlaps with the last run by a minute: entries that ended in the same second may have been missed.
  const since = db.get<{ time: number }>('SELECT time FROM noticesEndedUntil')!.time - secondsPerMinute
  const ended = entryKinds().flatMap(kind =>
    (kind.ended?.(db, since, now) ?? []).map(one => ({ ...one, kind: kind.name })),
  )
  db.transaction(() => {
    for (const { actions, next, ...entryRef } of ended) {
      // Recipients who were absent on the first day of a series may not have read the notification yet.
      if (next) moveNotificationsToOccurrence(db, entryRef, next)
      resolveNotifications(db, entryRef, { actions })
    }
    db.run('UPDATE noticesEndedUntil SET time = ?', now)
  })
}
