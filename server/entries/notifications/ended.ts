import type { Database } from '../../core/data/database.ts'
import { minute, unixNow } from '../../core/time/time.ts'
import { entryKinds } from '../entryKinds.ts'
import { tellNoLonger, tellOnNextDay } from '../telling/happenings.ts'

/** What is over by the clock needs nobody any more, and goes from people's bells. */
export function closeEnded(db: Database) {
  const now = unixNow()
  // What ends in the second of a look may be too late for it.
  const since = db.get<{ time: number }>('SELECT time FROM noticesEndedUntil')!.time - minute
  const ended = entryKinds().flatMap(kind =>
    (kind.ended?.(db, since, now) ?? []).map(one => ({ ...one, kind: kind.name })),
  )
  db.transaction(() => {
    for (const { actions, next, ...place } of ended) {
      // Who was away on the first day of a series may not have heard of it yet.
      if (next) tellOnNextDay(db, place, next)
      tellNoLonger(db, place, { actions })
    }
    db.run('UPDATE noticesEndedUntil SET time = ?', now)
  })
}
