import type { Database } from '../core/data/database.ts'
import { unixNow } from '../core/time/time.ts'

/** In SQL: what others can do when she who has it goes home. A room in which she has paused waits for somebody, too. */
export const isLeftBehind = "status IN ('open', 'waiting', 'delay', 'rework', 'failed', 'paused')"

/** Who had a work then. */
export const holderAt = (db: Database, workID: number, time: number): number | undefined =>
  db.get<{ userID: number | null }>(
    'SELECT userID FROM workAssignments WHERE workID = ? AND createTime <= ? ORDER BY ID DESC LIMIT 1',
    workID,
    time,
  )?.userID ?? undefined

/**
 * Says who has a work from now on, or that nobody has it. Works are given and taken nowhere else: they don't know
 * themselves who had them before, and since when.
 */
export function giveWork(
  db: Database,
  workID: number,
  userID: number | null,
  { isHandedOver = true, time = unixNow() } = {},
) {
  db.update('works', workID, { userID, isHandedOver: isHandedOver ? 1 : 0 })
  db.insert('workAssignments', { workID, userID, createTime: time })
}
