import type { WorkFlag } from '../../../api/operations/works/records.ts'
import { isAdditional } from '../../../api/operations/works/statusTexts.ts'
import { isFinished, type WorkStatus } from '../../../api/operations/works/steps.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { resolveWorkNotifications } from './assignWork.ts'
import { storePlannedCounts } from './quorlDays.ts'
import type { WorkRow } from './rows.ts'

interface StatusChange {
  /** The status in the history, if it differs from the new one. */
  newStatus?: string
  userID?: number | null
  /** Reason why the work was sent back, as HTML. */
  result?: string | null
  time?: number
}

/**
 * Returns the new value of `since`, which never goes back: devices use it to decide which of two states is newer, and a
 * late step must not undo a newer one.
 */
export const latestSince = ({ since }: WorkRow, time: number) => Math.max(time, since ?? 0)

/**
 * Stores a new status of a work, with the user who caused it. There is no user if the status follows from another
 * change.
 */
export function writeStatus(
  db: Database,
  work: WorkRow,
  status: WorkStatus,
  { newStatus = status, userID = null, result = null, time = unixNow() }: StatusChange = {},
) {
  db.update('works', work.ID, { status, since: latestSince(work, time) })
  db.insert('workChanges', {
    workID: work.ID,
    newStatus,
    userID,
    result,
    conditions: work.conditions,
    createTime: time,
  })
  if (isFinished(status)) resolveWorkNotifications(db, work.ID)
  // The plan of the day is stored when the first room is cleaned. Common areas don't count, since they may be cleaned
  // at night.
  const isRoomCleaned = resultingRoomStatus(work) === 'clean' && work.conditions !== 'commonArea'
  if (isRoomCleaned && (status === 'in_progress' || isFinished(status))) storePlannedCounts(db, work.quorlID, work.day)
}

/** Returns the state of a room after this work has been finished. */
export function resultingRoomStatus({ routineType, flags }: WorkRow): 'clean' | 'inspected' | undefined {
  if (isAdditional({ flags: flags.split(',') as WorkFlag[] })) return undefined
  if (routineType === 'housekeeping') return 'clean'
  return routineType === 'inspection' ? 'inspected' : undefined
}
