import { follow, isFinished, isToDo, type WorkStatus, type WorkStep } from '../../../api/operations/works/steps.ts'
import type { Database } from '../../core/data/database.ts'
import { Refusal } from '../../core/refusal.ts'
import { unixNow } from '../../core/time/time.ts'
import type { Action } from '../../entries/telling/actions.ts'
import { beginning } from '../../entries/richText.ts'
import { planDay } from '../planning/planDay.ts'
import { moveRoundsOn } from '../planning/rounds.ts'
import { share } from '../planning/sharing.ts'
import { changeRoom } from '../works/changeRoom.ts'
import { dayIn, plansChanged, todayIn } from '../works/days.ts'
import { giveWork } from '../works/giveWork.ts'
import { checklistMetas, entriesOf } from '../works/records.ts'
import { findUnit, findWork, worksInRoom, type WorkRow } from '../works/rows.ts'
import { tellHolders, tellOfStep } from '../works/tell.ts'
import { newest, writeStatus } from '../works/writeStatus.ts'
import { becameDirty, isClosed, isPerhapsOccupied, isToClean, statusFor } from './roomStatus.ts'
import { isAhead, isMissed, isOver, judge, sceneOf, type Scene, type Tap } from './visits.ts'

const hasChanged = () => new Refusal(409, 'This work has changed in the meantime')

/** Takes one step with a work, and all that follows from it. */
export function takeStep(
  db: Database,
  known: WorkRow,
  step: WorkStep,
  userID: number,
  { result = '', seen, time = unixNow() }: { result?: string; seen?: WorkStatus; time?: number } = {},
): void {
  if (step === 'delay' || step === 'remove_dnd') return hangSign(db, known, step, userID, time)
  const tap: Tap = { step, userID, time, seen }
  const scene = sceneOf(db, known, tap)
  const meaning = judge(tap, scene)
  if (meaning === 'refused') {
    const isPast = isOver(db, scene.asked ?? known, time)
    if (isPast) throw new Refusal(409, 'This day is over. Today’s rooms are in the list.')
    throw isAhead(db, known) ? new Refusal(409, 'This is still in the future') : hasChanged()
  }
  if (meaning === 'known' && step !== 'in_progress') return
  db.transaction(() => {
    const since = beganAt(db, scene, tap)
    if (meaning === 'before') return cleanedBefore(db, scene, tap)
    if (isMissed(known)) takeAsToday(db, known, time)
    // Today's round may be somebody else's.
    if (step !== 'rework') hasSince(db, findWork(db, known.ID)!, scene.work.userID ?? userID, since)
    if (meaning === 'new') change(db, scene, tap, result)
  })
}

/** Whoever has no network sees the rounds of the day before. What she does of them today is today's round. */
function takeAsToday(db: Database, { ID, quorlID, flavour }: WorkRow, time: number) {
  const day = todayIn(db, quorlID)
  if (dayIn(db, quorlID, time) !== day) return
  db.update('works', ID, { status: 'open' })
  moveRoundsOn(db, { quorlID, flavour, day, now: time })
}

/** Hangs "Do not disturb" at the door, or takes it off. What has hung there since, or who went in, is newer. */
function hangSign(db: Database, work: WorkRow, step: 'delay' | 'remove_dnd', userID: number, time: number) {
  const unit = findUnit(db, work.unitID)!
  const isDnd = step === 'delay' ? 1 : 0
  const isOld = db.get(
    `SELECT 1 FROM roomEvents WHERE unitID = ?1 AND event IN ('dnd', 'dndOver') AND createTime > ?3
     UNION ALL SELECT 1 FROM workChanges
     WHERE workID = ?2 AND newStatus IN ('in_progress', 'inspection_pending', 'done') AND createTime > ?3 AND ?4`,
    unit.ID,
    work.ID,
    time,
    isDnd,
  )
  if (isOld || unit.isDnd === isDnd || isOver(db, work)) return
  if (isDnd && !isPerhapsOccupied(db, unit)) throw hasChanged()
  db.transaction(() => {
    changeRoom(db, unit, { isDnd }, time)
    const { status } = follow(step, work)
    if (status !== work.status) writeStatus(db, work, status, { userID, time })
    // Whoever is at it has been so since she began.
    else if (isToDo(status) || isFinished(status)) db.update('works', work.ID, { since: newest(work, time) })
  })
}

/** Since when she is in the room. Her first answers may have been here before the "Start" that she had tapped. */
function beganAt(db: Database, { work, last }: Scene, { userID, time }: Tap): number {
  if (work.status !== 'in_progress' || last?.userID !== userID) return time
  const { ID: workID } = work
  const former = db.get<{ time: number | null }>(
    `SELECT max(createTime) AS time FROM workChanges
     WHERE workID = ? AND ID < ? AND newStatus IN ('in_progress', 'paused', 'abort', 'inspection_pending', 'done')`,
    workID,
    last.ID,
  )
  const since = time < (former?.time ?? 0) ? last.createTime : Math.min(last.createTime, time)
  // Others thought that she had left, and she was in it all the time.
  db.run("DELETE FROM workChanges WHERE workID = ? AND ID > ? AND newStatus = 'paused'", workID, last.ID)
  db.update('workChanges', last.ID, { createTime: since })
  // The device that has hung a sign there in between would show that over whatever is older.
  db.run(
    `UPDATE works SET status = 'in_progress', since = CASE status WHEN 'paused' THEN since ELSE max(?2, coalesce(
       (SELECT max(createTime) FROM roomEvents
        WHERE roomEvents.unitID = works.unitID AND event = 'dnd' AND createTime <= since), 0)) END
     WHERE ID = ?1`,
    workID,
    since,
  )
  return since
}

/** Whoever is in a room has it, from when she began there. */
function hasSince(db: Database, work: WorkRow, userID: number, time: number) {
  const isHers = work.userID === userID
  const given = db.get<{ createTime: number }>(
    'SELECT createTime FROM workAssignments WHERE workID = ? ORDER BY ID DESC LIMIT 1',
    work.ID,
  )
  if (isHers && (given?.createTime ?? 0) <= time) return
  giveWork(db, work.ID, userID, { isHandedOver: !isHers || Boolean(work.isHandedOver), time })
  // On the next day, it would be read as if it were of today's room.
  if (!isHers && !isOver(db, work)) tellHolders(db, [work], 'takeOff', { userID })
}

/** She did clean it before it became dirty again, and nobody is in it any more. */
function cleanedBefore(db: Database, { work, unit, outcome, dirtyAgain }: Scene, { userID, time }: Tap) {
  const isLeft = work.status === 'in_progress'
  const status = (isLeft && statusFor({ ...work, status: 'done' }, unit.housekeepingStatus, true)) || work.status
  writeStatus(db, work, status, { newStatus: outcome.status, userID, time })
  writeStatus(db, work, status, { time: dirtyAgain })
}

/** What becomes of a work, of those before and after it, and of the room. */
function change(
  db: Database,
  { work, previous, followUp, asked = work, unit, outcome }: Scene,
  { step, userID, time }: Tap,
  result: string,
) {
  if (outcome.room && !isClosed(unit) && !isOver(db, asked)) {
    changeRoom(db, unit, { housekeepingStatus: outcome.room }, time)
    if (isToClean(outcome.room)) becameDirty(db, unit, time)
  }
  // What an inspector sends back from the day before is done anew.
  const current = (step === 'rework' && isOver(db, work) && workAnew(db, work)) || work
  if (outcome.status !== current.status || step === 'abort') {
    const newStatus = step === 'abort' ? 'abort' : outcome.status
    writeStatus(db, current, outcome.status, { newStatus, userID, result: result || null, time })
  }
  if (step === 'abort' && work.userID === userID) leaveFree(db, work, time)
  if (previous && outcome.previous && outcome.previous !== previous.status)
    writeStatus(db, previous, outcome.previous, { time })
  if (followUp && outcome.followUp && outcome.followUp !== followUp.status)
    writeStatus(db, followUp, outcome.followUp, { time })
  if (asked.routineType === 'inspection' && (step === 'done' || step === 'rework')) keepResult(db, asked, time)
  const isAgain = step === 'rework' || (step === 'open' && work.userID)
  const holder = isAgain && giveBack(db, current, work.userID, time)
  const action = told[step]
  if (action) tellOfStep(db, current, { action, userID, text: beginning(result) }, holder || undefined)
}

/** What she has begun, perhaps at the wrong door, is as free again as it was: nobody had it, and nobody gave it to her. */
function leaveFree(db: Database, { ID, userID, isHandedOver }: WorkRow, time: number) {
  const [taken, former] = db.all<{ userID: number | null; createTime: number }>(
    'SELECT userID, createTime FROM workAssignments WHERE workID = ? ORDER BY ID DESC LIMIT 2',
    ID,
  )
  if (!isHandedOver || !taken || former?.userID) return
  const isByStart = db.get(
    "SELECT 1 FROM workChanges WHERE workID = ? AND userID = ? AND createTime = ? AND newStatus = 'in_progress'",
    ID,
    userID,
    taken.createTime,
  )
  // What somebody had left to all isn't handed out now either.
  if (isByStart) giveWork(db, ID, null, { isHandedOver: former !== undefined, time })
}

/** Today's work in a room that was done the day before. */
function workAnew(db: Database, { quorlID, unitID, routineID }: WorkRow): WorkRow | undefined {
  const today = todayIn(db, quorlID)
  plansChanged(db, quorlID)
  planDay(db, quorlID, 'housekeeping', today, { askedFor: new Set([unitID]) })
  return worksInRoom(db, unitID, today).find(work => work.routineID === routineID)
}

/** What is to be done again is with somebody at once: whoever did it goes on with it, if she is there. Tells who has it. */
function giveBack(db: Database, work: WorkRow, formerID: number | null, time: number): number | null {
  if (!work.userID || (work.userID !== formerID && !work.isHandedOver)) {
    giveWork(db, work.ID, formerID, { isHandedOver: false, time })
  }
  const { quorlID, flavour, day } = work
  share(db, { quorlID, flavour, day, now: time }, work.ID)
  return findWork(db, work.ID)!.userID
}

/** What an inspector has found: when she looks again, her new answers take the place of these. */
function keepResult(db: Database, { ID: workID }: WorkRow, time: number) {
  const answers = checklistMetas(db, entriesOf(db, [workID]), []).get(workID)
  if (!answers) return
  const { done, problem, skipped } = answers
  db.insert('inspectionResults', { workID, done, problem, skipped, createTime: time })
}

/** What those hear who follow a work. */
const told: Partial<Record<WorkStep, Action>> = {
  in_progress: 'process',
  done: 'do',
  open: 'reopen',
  rework: 'regress',
}
