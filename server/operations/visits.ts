import { isBegun, isFinished, isToDo, type WorkStatus, type WorkStep } from '../../api/works/steps.ts'
import type { Database } from '../core/data/database.ts'
import { minute, unixNow } from '../core/time/time.ts'
import type { WorkRow } from './rows.ts'

/**
 * Walls are thick where people clean: what they tap may be heard late, twice, or after what was tapped later. Whoever was in
 * a room last knows best about it:
 * - What she did there counts from her tap. Who only passes the room on, hangs a sign at its door, or calls it dirty in a
 *   list wasn't in it.
 * - Where somebody else has been in it since, she is refused.
 * - Where it has become dirty since, she did clean it before.
 */
interface Visit {
  ID: number
  newStatus: WorkStatus
  userID: number
  createTime: number
}

/** Who went into a room last, or was through there. Whatever somebody did herself is no news to her either. */
export const lastVisit = (db: Database, workID: number, userID: number) =>
  db.get<Visit>(
    `SELECT ID, newStatus, userID, createTime FROM workChanges
     WHERE workID = ?1 AND (
       userID = ?2 OR userID IS NOT NULL AND newStatus IN ('in_progress', 'inspection_pending', 'done'))
     ORDER BY ID DESC LIMIT 1`,
    workID,
    userID,
  )

export interface Tap {
  step: WorkStep
  userID: number
  time: number
  /** What her device showed. */
  seen?: WorkStatus
}

/** The work as she left it who may not have heard yet that it was passed on. */
export function asLeft(db: Database, work: WorkRow, { step, userID, time }: Tap): WorkRow {
  const wasHers = db.get('SELECT 1 FROM workAssignments WHERE workID = ? AND userID = ?', work.ID, userID)
  if (!wasHers || (step !== 'in_progress' && step !== 'done')) return work
  const last = lastVisit(db, work.ID, userID)
  if (work.status === 'paused' && last?.userID === userID) return { ...work, userID, status: last.newStatus }
  // Who is still at the door can be told.
  const isUnheard = step === 'done' || time < unixNow() - minute
  return isToDo(work.status) && isUnheard ? { ...work, userID } : work
}

interface Standing {
  status: WorkStatus
  /** What the step makes of it. */
  next: WorkStatus
  /** She can take it as things are. */
  isOpen: boolean
  last?: Visit
  dirtyAgain: number
}

/** What becomes of a step. It is known by a second tap, or by a request that was sent before. */
export function judge(
  { userID, time, seen }: Tap,
  { status, next, isOpen, last, dirtyAgain }: Standing,
): 'new' | 'known' | 'before' | 'refused' {
  // It has been inspected since, or the work before it is done anew.
  const isPast = status === 'waiting' || (status === 'done' && last?.newStatus !== 'done')
  const visit = isPast ? undefined : last
  const isHers = visit?.userID === userID
  const isLater = visit !== undefined && visit.createTime > time
  if (!isOpen) return next === status && isHers ? 'known' : 'refused'
  if (time < dirtyAgain) return isLater ? 'refused' : 'before'
  // Her answers may have begun it, and the clocks of two devices differ.
  if (isHers && (visit.newStatus === 'in_progress' || visit.createTime <= time + minute)) return 'new'
  const hasSeen = !seen || [status, visit?.newStatus ?? status].some(one => kindOf(one) === kindOf(seen))
  return hasSeen && !isLater ? 'new' : 'refused'
}

/** Whether nobody is at it, somebody is, or how it was finished. */
const kindOf = (status: WorkStatus) => (isFinished(status) ? status : isBegun(status) ? 'in_progress' : 'open')
