import { follow, isFinished, isToDo, type WorkStatus, type WorkStep } from '../../../api/operations/works/steps.ts'
import type { Day } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { Refusal } from '../../core/refusal.ts'
import { unixNow } from '../../core/time/time.ts'
import type { Action } from '../../entries/telling/actions.ts'
import { beginning } from '../../entries/richText.ts'
import { changeRoom } from '../works/changeRoom.ts'
import { giveWork } from '../works/giveWork.ts'
import { checklistMetas, entriesOf } from '../works/records.ts'
import { findUnit, findWork, worksInRoom, type UnitRow, type WorkRow } from '../works/rows.ts'
import { plansChanged, todayIn } from '../works/days.ts'
import { planDay } from '../planning/planDay.ts'
import { share } from '../planning/sharing.ts'
import { hasSystem } from '../works/pmsMeaning.ts'
import { tellHolders, tellOfStep } from '../works/tell.ts'
import { isOver, judge, sceneOf, type Scene, type Tap } from './visits.ts'
import { makes, newest, writeStatus } from '../works/writeStatus.ts'

const hasChanged = () => new Refusal(409, 'This work has changed in the meantime')

const isClosed = ({ housekeepingStatus: state }: { housekeepingStatus: string }) =>
  state === 'out_of_order' || state === 'out_of_service'

/** Where nobody tells at any moment who is in, a guest may be in each room that isn't clean yet. */
export const isPerhapsOccupied = (db: Database, unit: UnitRow) =>
  unit.frontOfficeStatus === 'occupied' ||
  (unit.roomType === 'room' &&
    unit.type === 'location' &&
    (unit.housekeepingStatus === 'dirty' || unit.housekeepingStatus === 'pickup') &&
    !hasSystem(db, unit.quorlID))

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
    throw isPast ? new Refusal(409, 'This day is over. The rooms of today are in the list.') : hasChanged()
  }
  if (meaning === 'known' && step !== 'in_progress') return
  db.transaction(() => {
    const since = beganAt(db, scene, tap)
    if (meaning === 'before') return cleanedBefore(db, scene, tap)
    if (step !== 'rework') hasSince(db, known, scene.work.userID ?? userID, since)
    if (meaning === 'new') change(db, scene, tap, result)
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

const isToClean = (room: UnitRow['housekeepingStatus']) => room === 'dirty' || room === 'pickup'

/** Who has called the room clean before may be heard later, and her answers may have begun it anew by then. */
const becameDirty = (db: Database, { ID }: UnitRow, time = unixNow()) =>
  db.update('workUnits', ID, { dirtyAgain: time })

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

/** Guests often leave before the front desk hears of it, and whoever found the room empty has cleaned it for the next one. */
const isCleanedForNext = (db: Database, unitID: number, day: Day) =>
  Boolean(
    db.get(
      `SELECT 1 FROM works JOIN routines ON routines.ID = routineID JOIN workChanges AS cleaned ON cleaned.workID = works.ID
         LEFT JOIN workChanges AS former ON former.ID = (
           SELECT max(ID) FROM workChanges WHERE workID = works.ID AND ID < cleaned.ID)
       WHERE unitID = ?1 AND day = ?2 AND type = 'housekeeping' AND status IN ('inspection_pending', 'done')
         AND cleaned.newStatus IN ('inspection_pending', 'done') AND cleaned.userID IS NOT NULL
         AND cleaned.conditions LIKE '%checkout%'
         -- Whoever only approves of it hasn't cleaned it, and what was begun before its guest came was done for her.
         AND coalesce(former.newStatus, '') NOT IN ('inspection_pending', 'done')
         AND iif(former.newStatus = 'in_progress', former.createTime, cleaned.createTime) > coalesce(
           (SELECT max(createTime) FROM roomEvents WHERE unitID = ?1 AND event = 'came'), 0)`,
      unitID,
      day,
    ),
  )

/** The guest of a room has left: now it can be cleaned. */
export function roomIsFree(db: Database, unitID: number, day: Day, time: number, isEarly: boolean) {
  const unit = findUnit(db, unitID)!
  db.transaction(() => {
    const vacant = { frontOfficeStatus: 'vacant', isDnd: 0, lastUse: day } as const
    // As long as she was to stay, it was cleaned for her.
    const isDirty = !isClosed(unit) && (isEarly || !isCleanedForNext(db, unitID, day))
    changeRoom(db, unit, { ...vacant, ...(isDirty && { housekeepingStatus: 'dirty' }) }, time)
    const waiting = db.all<{ ID: number }>(
      `SELECT ID FROM works WHERE unitID = ? AND day = ? AND status IN ('waiting', 'delay') AND previousID IS NULL`,
      unitID,
      day,
    )
    for (const { ID } of waiting) writeStatus(db, findWork(db, ID)!, 'open', { time })
  })
}

/** Gives rooms of a hotel another state, as their supervisor sees them. Gives the works that are new by it. */
export function setRoomStatus(
  db: Database,
  units: UnitRow[],
  status: UnitRow['housekeepingStatus'],
  userID: number,
): WorkRow[] {
  const { quorlID } = units[0]!
  const today = todayIn(db, quorlID)
  const chainOf = ({ ID }: UnitRow) =>
    worksInRoom(db, ID, today).filter(({ routineType: type }) => type === 'housekeeping' || type === 'inspection')
  return db.transaction(() => {
    const idle = new Set<number>()
    const [opened, closed]: WorkRow[][] = [[], []]
    for (const unit of units) {
      changeRoom(db, unit, {
        housekeepingStatus: status,
        // A room that is in service again is as the front desk left it.
        ...(isClosed({ housekeepingStatus: unit.frontOfficeStatus }) && { frontOfficeStatus: 'vacant' }),
      })
      if (isToClean(status)) becameDirty(db, unit)
      const chain = chainOf(unit)
      for (const one of chain) {
        const next = statusFor(one, status, chain.length > 1)
        if (!next || next === one.status) continue
        // Whoever is just bringing a cot has begun no cleaning, and can't say that it is done.
        if (one.status === 'in_progress' && isToClean(status) && !makes(one))
          db.run("DELETE FROM workChanges WHERE workID = ? AND newStatus = 'in_progress'", one.ID)
        writeStatus(db, one, next, { userID })
        // That a room waits for its inspection is nothing special.
        if (makes(one) === 'clean' && (next === 'open' || next === 'rework')) opened!.push(one)
        // Whoever is in the room goes out again.
        else if (next === 'inactive') closed!.push(one)
      }
      // Who only brings a cot doesn't clean it.
      const isCleaned = chain.some(one => makes(one) === 'clean')
      if (!isCleaned && isToClean(status)) idle.add(unit.ID)
    }
    tellHolders(db, opened!, 'reopen', { userID })
    tellHolders(db, closed!, 'takeOff', { userID })
    plansChanged(db, quorlID)
    if (!idle.size) return []
    planDay(db, quorlID, 'housekeeping', today, { askedFor: idle })
    // What somebody has asked for stays, whatever the rules say of the day.
    const made = units.filter(({ ID }) => idle.has(ID)).flatMap(chainOf)
    for (const work of made) writeStatus(db, work, statusFor(work, status, true) ?? work.status, { userID })
    share(db, { quorlID, flavour: 'housekeeping', day: today, now: unixNow() })
    const given = made.map(({ ID }) => findWork(db, ID)!)
    tellHolders(
      db,
      given.filter(({ status }) => status === 'open' || status === 'rework'),
      'assign',
      { userID },
    )
    return made
  })
}

/** What a room's state says of the work in it. */
function statusFor(work: WorkRow, room: UnitRow['housekeepingStatus'], isInspected: boolean): WorkStatus | undefined {
  const isInspection = work.routineType === 'inspection'
  switch (room) {
    case 'dirty':
      if (isInspection) return 'waiting'
      // Whoever cleans it goes on. Who only brings a cot has something else to do there now.
      return isToDo(work.status) || (work.status === 'in_progress' && makes(work)) ? undefined : 'open'
    case 'pickup':
      return isInspection ? 'waiting' : 'rework'
    case 'clean':
      return isInspection ? 'open' : isInspected ? 'inspection_pending' : 'done'
    case 'inspected':
      return 'done'
    default:
      return isFinished(work.status) ? undefined : 'inactive'
  }
}
