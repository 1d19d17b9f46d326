import type { WorkFlag } from '../../../api/operations/works/records.ts'
import { isAdditional } from '../../../api/operations/works/statusTexts.ts'
import { isFinished, type WorkStatus } from '../../../api/operations/works/steps.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { workIsOver } from './giveWork.ts'
import { keepPlan } from './quorlDays.ts'
import type { WorkRow } from './rows.ts'

interface Change {
  /** The word that is kept, where it isn't the new state. */
  newStatus?: string
  userID?: number | null
  /** Markup: why it was sent back. */
  result?: string | null
  time?: number
}

/** By this time, devices tell which of two states is the newer one: what is heard late doesn't take it back. */
export const newest = ({ since }: WorkRow, time: number) => Math.max(time, since ?? 0)

/** Keeps a new state, and who brought it about. Nobody did where it follows from something else. */
export function writeStatus(
  db: Database,
  work: WorkRow,
  status: WorkStatus,
  { newStatus = status, userID = null, result = null, time = unixNow() }: Change = {},
) {
  db.update('works', work.ID, { status, since: newest(work, time) })
  db.insert('workChanges', {
    workID: work.ID,
    newStatus,
    userID,
    result,
    conditions: work.conditions,
    createTime: time,
  })
  if (isFinished(status)) workIsOver(db, work.ID)
  // Whoever cleans the lobby at night doesn't begin the day of the rooms.
  const isRoomCleaned = makes(work) === 'clean' && work.conditions !== 'commonArea'
  if (isRoomCleaned && (status === 'in_progress' || isFinished(status))) keepPlan(db, work.quorlID, work.day)
}

/** What finished work makes of a room. */
export function makes({ routineType, flags }: WorkRow): 'clean' | 'inspected' | undefined {
  if (isAdditional({ flags: flags.split(',') as WorkFlag[] })) return undefined
  return routineType === 'housekeeping' ? 'clean' : routineType === 'inspection' ? 'inspected' : undefined
}
