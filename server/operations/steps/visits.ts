import {
  follow,
  isBegun,
  isFinished,
  isToDo,
  offeredSteps,
  type Outcome,
  type WorkStatus,
  type WorkStep,
} from '../../../api/operations/works/steps.ts'
import type { WorkFlag } from '../../../api/operations/works/records.ts'
import { canBeAhead } from '../../../api/operations/works/statusTexts.ts'
import type { Database } from '../../core/data/database.ts'
import { minute, unixNow } from '../../core/time/time.ts'
import { holderAt } from '../works/giveWork.ts'
import { rightsOn } from '../works/openWork.ts'
import { dayIn, todayIn } from '../works/days.ts'
import { findUnit, findWork, workAfter, type UnitRow, type WorkRow } from '../works/rows.ts'
import { makes } from '../works/writeStatus.ts'

/**
 * Walls are thick where people clean: what they tap may be heard late, twice, or after what was tapped later. Whoever was in
 * a room last knows best about it:
 * - What she did there counts from her tap. Who only passes the room on, hangs a sign at its door, or calls it dirty in a
 *   list wasn't in it.
 * - Where somebody else has been in it since, she is refused, unless it is still hers, and finished.
 * - Where it has become dirty since, she did clean it before.
 *
 * `sceneOf` finds out what is there, `judge` what becomes of her step, and `takeStep` carries it out.
 */

/** What somebody has tapped, and when. */
export interface Tap {
  step: WorkStep
  userID: number
  time: number
  /** What her device showed. */
  seen?: WorkStatus
}

interface Visit {
  ID: number
  newStatus: WorkStatus
  userID: number
  createTime: number
}

export interface Scene {
  /** As she left it, where she may not have heard yet that others have paused it or passed it on. */
  work: WorkRow
  previous?: WorkRow
  followUp?: WorkRow
  /** The work that she has in hand: an inspector sends back the one before hers. */
  asked?: WorkRow
  unit: UnitRow
  /** She can take the step as things are. */
  isOpen: boolean
  /** What it makes of them. */
  outcome: Outcome
  /** Who was in the room last. */
  last?: Visit
  /** When the room became dirty that is said to be clean. */
  dirtyAgain: number
}

/** Rooms are another day's by now. Maintenance moves on until it is done. */
export const isOver = (db: Database, { flavour, day, quorlID }: WorkRow, time = unixNow()) =>
  flavour === 'housekeeping' && day < dayIn(db, quorlID, time)

/** Whoever cleans a room today from tomorrow's list would leave it dirty today, and uncleaned tomorrow. */
export const isAhead = (db: Database, { flavour, day, quorlID, flags, conditions }: WorkRow) =>
  flavour === 'housekeeping' &&
  day > todayIn(db, quorlID) &&
  !canBeAhead({ flags: flags.split(',') as WorkFlag[], conditions: conditions.split(',') })

/** Somebody may have done a round without a network that counts as not done by now. */
export const isMissed = ({ flavour, status }: WorkRow) => flavour === 'ppm' && status === 'inactive'

/** Whether a step is open to this person, whatever buttons her hotel shows her. */
function mayTake(db: Database, work: WorkRow, { step, userID, time }: Tap): boolean {
  const rights = rightsOn(db, work, userID)
  const previous = work.previousID ? findWork(db, work.previousID) : undefined
  const about = {
    status: work.status,
    mayChange: rights.change,
    maySet: rights.set,
    previous: previous?.status,
    // Signs are for whoever stands at the door.
    isOccupied: false,
    isDnd: false,
    isOfOtherDay: isOver(db, work, time) || isAhead(db, work),
  }
  return [...offeredSteps(about), ...offeredSteps({ ...about, hidesStart: true })].includes(step)
}

/** Who went into a room last, or was through there. Whatever somebody did herself is no news to her either. */
const lastVisit = (db: Database, workID: number, userID: number) =>
  db.get<Visit>(
    `SELECT ID, newStatus, userID, createTime FROM workChanges
     WHERE workID = ?1 AND (
       userID = ?2 OR userID IS NOT NULL AND newStatus IN ('in_progress', 'inspection_pending', 'done'))
     ORDER BY ID DESC LIMIT 1`,
    workID,
    userID,
  )

/** The work as she left it, or found it free, who may not have heard yet that it was passed on. */
export function asLeft(db: Database, work: WorkRow, { step, userID, time }: Tap): WorkRow {
  if (step !== 'in_progress' && step !== 'done') return work
  const wasHers = db.get('SELECT 1 FROM workAssignments WHERE workID = ? AND userID = ?', work.ID, userID)
  const wasFree = !holderAt(db, work.ID, time) && rightsOn(db, { ...work, userID: null }, userID).set
  if (!wasHers && !wasFree) return work
  const last = lastVisit(db, work.ID, userID)
  const isLeft = work.status === 'paused' && last?.userID === userID
  if (!isLeft && !isToDo(work.status)) return work
  const status = isLeft ? last.newStatus : work.status
  // Who is still at the door can be told.
  const isThere = status === 'in_progress' || step === 'done' || time < unixNow() - minute
  return isThere ? { ...work, userID, status } : work
}

/** What is there when she is heard who has tapped. */
export function sceneOf(db: Database, known: WorkRow, tap: Tap): Scene {
  const { step, userID, time } = tap
  const found: WorkRow = isMissed(known) ? { ...known, status: 'open' } : known
  // What others have paused since was not yet so when she tapped.
  const isPausedSince = found.status === 'paused' && time < (found.since ?? 0)
  const work = mayTake(db, found, tap) && !isPausedSince ? found : asLeft(db, found, tap)

  const previous = work.previousID ? findWork(db, work.previousID) : undefined
  const followUp = workAfter(db, work.ID)
  const asked = step === 'rework' ? followUp : work
  const unit = findUnit(db, work.unitID)!
  const isCleaned = step === 'done' && makes(work) && !isOver(db, work)
  return {
    work,
    previous,
    followUp,
    asked,
    unit,
    isOpen: asked !== undefined && mayTake(db, asked, tap),
    outcome: follow(step, {
      status: work.status,
      makes: makes(work),
      previous: previous?.status,
      followUp: followUp?.status,
    }),
    last: lastVisit(db, work.ID, userID),
    dirtyAgain: (isCleaned && unit.dirtyAgain) || 0,
  }
}

/** What becomes of a step. It is known by a second tap, or by a request that was sent before. */
export function judge(
  { step, userID, time, seen }: Tap,
  { work: { status, userID: holderID }, outcome, isOpen, last, dirtyAgain }: Scene,
): 'new' | 'known' | 'before' | 'refused' {
  // It has been inspected since, or the work before it is done anew.
  const isPast = status === 'waiting' || (status === 'done' && last?.newStatus !== 'done')
  const visit = isPast ? undefined : last
  const isHers = visit?.userID === userID
  const isLater = visit !== undefined && visit.createTime > time
  // A supervisor on the floor may have called her room clean before she does, or before her phone was heard.
  const isBehind =
    step === 'done' || step === 'paused' || (step !== 'open' && step !== 'rework' && time < (last?.createTime ?? 0))
  if (isFinished(status) && holderID === userID && isBehind) return 'known'
  if (!isOpen) return outcome.status === status && isHers ? 'known' : 'refused'
  if (time < dirtyAgain) return isLater ? 'refused' : 'before'
  // Her answers may have begun it, and the clocks of two devices differ.
  if (isHers && (visit.newStatus === 'in_progress' || visit.createTime <= time + minute)) return 'new'
  const hasSeen = !seen || [status, visit?.newStatus ?? status].some(one => kindOf(one) === kindOf(seen))
  return hasSeen && !isLater ? 'new' : 'refused'
}

/** Whether nobody is at it, somebody is, or how it was finished. */
const kindOf = (status: WorkStatus) => (isFinished(status) ? status : isBegun(status) ? 'in_progress' : 'open')
