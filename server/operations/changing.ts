import { follow, isFinished, isToDo, offeredSteps, type WorkStatus, type WorkStep } from '../../api/works/steps.ts'
import { isAdditional } from '../../api/works/statusTexts.ts'
import type { WorkFlag } from '../../api/works/records.ts'
import type { Day } from '../../api/days.ts'
import type { Database } from '../core/data/database.ts'
import { Refusal } from '../core/requests/refusal.ts'
import { unixNow } from '../core/time/time.ts'
import type { Action } from '../entries/actions.ts'
import { notify } from '../entries/happenings.ts'
import { beginning } from '../entries/richText.ts'
import { changeRoom } from './changeRoom.ts'
import { giveWork } from './giveWork.ts'
import { rightsOn } from './openWork.ts'
import { keepPlan } from './quorlDays.ts'
import { checklistMetas, entriesOf } from './records.ts'
import { findUnit, findWork, workAfter, type UnitRow, type WorkRow } from './rows.ts'
import { planDay, plansChanged, todayIn } from './planning/planDay.ts'

interface Change {
  /** The word that is kept, where it isn't the new state. */
  newStatus?: string
  userID?: number | null
  /** Markup: why it was sent back. */
  result?: string | null
  time?: number
}

/** Keeps a new state, and who brought it about. Nobody did where it follows from something else. */
export function writeStatus(
  db: Database,
  work: WorkRow,
  status: WorkStatus,
  { newStatus = status, userID = null, result = null, time = unixNow() }: Change = {},
) {
  db.update('works', work.ID, { status, since: time })
  db.insert('workChanges', {
    workID: work.ID,
    newStatus,
    userID,
    result,
    conditions: work.conditions,
    createTime: time,
  })
  // Whoever cleans the lobby at night doesn't begin the day of the rooms.
  const isRoomCleaned = makes(work) === 'clean' && work.conditions !== 'commonArea'
  if (isRoomCleaned && (status === 'in_progress' || isFinished(status))) keepPlan(db, work.quorlID, work.day)
}

/** What finished work makes of a room. */
function makes({ routineType, flags }: WorkRow): 'clean' | 'inspected' | undefined {
  if (isAdditional({ flags: flags.split(',') as WorkFlag[] })) return undefined
  return routineType === 'housekeeping' ? 'clean' : routineType === 'inspection' ? 'inspected' : undefined
}

const isClosed = ({ housekeepingStatus: state }: UnitRow) => state === 'out_of_order' || state === 'out_of_service'

/** Which steps are open to this person, whatever buttons her hotel shows her. */
function openSteps(db: Database, work: WorkRow, unit: UnitRow, userID: number): WorkStep[] {
  const rights = rightsOn(db, work, userID)
  const previous = work.previousID ? findWork(db, work.previousID) : undefined
  const about = {
    status: work.status,
    mayChange: rights.change,
    maySet: rights.set,
    previous: previous?.status,
    isOccupied: unit.frontOfficeStatus === 'occupied',
    isDnd: Boolean(unit.isDnd),
  }
  return [...offeredSteps(about), ...offeredSteps({ ...about, hidesStart: true })]
}

/**
 * Takes one step with a work, and all that follows from it. A step that was taken already, by a second tap or by a request
 * that is sent again, changes nothing.
 */
export function takeStep(
  db: Database,
  work: WorkRow,
  step: WorkStep,
  userID: number,
  { result, time = unixNow() }: { result?: string; time?: number } = {},
) {
  const unit = findUnit(db, work.unitID)!
  const followUp = workAfter(db, work.ID)
  // An inspector sends back the work before hers.
  if (step === 'rework' && !followUp) throw new Refusal(409, 'This work has changed in the meantime')
  const asked = step === 'rework' ? followUp! : work
  if (!openSteps(db, asked, unit, userID).includes(step)) {
    if (wasTaken(db, work, unit, step, userID)) return
    throw new Refusal(409, 'This work has changed in the meantime')
  }
  db.transaction(() => {
    const previous = work.previousID ? findWork(db, work.previousID) : undefined
    const outcome = follow(step, {
      status: work.status,
      makes: makes(work),
      previous: previous?.status,
      followUp: followUp?.status,
    })
    if (outcome.status !== work.status || step === 'abort') {
      const newStatus = step === 'abort' ? 'abort' : outcome.status
      writeStatus(db, work, outcome.status, { newStatus, userID, result: result ?? null, time })
    }
    if (previous && outcome.previous && outcome.previous !== previous.status)
      writeStatus(db, previous, outcome.previous, { time })
    if (followUp && outcome.followUp && outcome.followUp !== followUp.status)
      writeStatus(db, followUp, outcome.followUp, { time })
    if (outcome.isDnd !== undefined) changeRoom(db, unit, { isDnd: outcome.isDnd ? 1 : 0 }, time)
    if (outcome.room && !isClosed(unit)) changeRoom(db, unit, { housekeepingStatus: outcome.room }, time)
    if (asked.routineType === 'inspection' && (step === 'done' || step === 'rework')) keepResult(db, asked, time)
    // Who starts what nobody had has it from now on.
    if (!work.userID && step !== 'delay' && step !== 'remove_dnd') giveWork(db, work.ID, userID, { time })
    const action = told[step]
    if (!action) return
    const entry = { kind: 'workGroup', ID: work.ID, dayID: 0, quorlID: work.quorlID }
    const people = [...observersOf(db, work.ID), ...(step === 'rework' && work.userID ? [work.userID] : [])]
    notify(db, { entry, action, userID, text: beginning(result ?? ''), time }, people)
  })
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

const observersOf = (db: Database, workID: number) =>
  db
    .all<{ userID: number }>(
      "SELECT userID FROM entryReaders WHERE kind = 'workGroup' AND entryID = ? AND isObserver = 1",
      workID,
    )
    .map(({ userID }) => userID)

function wasTaken(db: Database, work: WorkRow, unit: UnitRow, step: WorkStep, userID: number): boolean {
  if (step === 'delay') return Boolean(unit.isDnd)
  if (step === 'remove_dnd') return !unit.isDnd
  const last = db.get<{ newStatus: string; userID: number | null }>(
    'SELECT newStatus, userID FROM workChanges WHERE workID = ? ORDER BY ID DESC LIMIT 1',
    work.ID,
  )
  const isSame = last?.newStatus === step || (step === 'done' && last?.newStatus === 'inspection_pending')
  return isSame && last?.userID === userID
}

/** The guest of a room has left: now it can be cleaned. */
export function roomIsFree(db: Database, unitID: number, day: Day, time = unixNow()) {
  const unit = findUnit(db, unitID)!
  db.transaction(() => {
    const vacant = { frontOfficeStatus: 'vacant', isDnd: 0, lastUse: day } as const
    changeRoom(db, unit, { ...vacant, ...(!isClosed(unit) && { housekeepingStatus: 'dirty' }) }, time)
    const waiting = db.all<{ ID: number }>(
      `SELECT ID FROM works WHERE unitID = ? AND day = ? AND status IN ('waiting', 'delay') AND previousID IS NULL`,
      unitID,
      day,
    )
    for (const { ID } of waiting) writeStatus(db, findWork(db, ID)!, 'open', { time })
  })
}

/** Gives a room another state, as its supervisor sees it. Gives the new work that it brings, if any. */
export function setRoomStatus(
  db: Database,
  work: WorkRow,
  status: UnitRow['housekeepingStatus'],
  userID: number,
): number | undefined {
  const unit = findUnit(db, work.unitID)!
  const today = todayIn(db, unit.quorlID)
  return db.transaction(() => {
    changeRoom(db, unit, {
      housekeepingStatus: status,
      // A room that is in service again is as the front desk left it.
      ...(unit.frontOfficeStatus === 'out_of_service' && { frontOfficeStatus: 'vacant' }),
    })
    const chain = db
      .all<{ ID: number }>(
        `SELECT works.ID FROM works JOIN routines ON routines.ID = routineID
         WHERE unitID = ? AND day = ? AND type IN ('housekeeping', 'inspection') ORDER BY previousID IS NOT NULL`,
        unit.ID,
        today,
      )
      .map(({ ID }) => findWork(db, ID)!)
    for (const one of chain) {
      const next = statusFor(one, status, chain.length > 1)
      if (next && next !== one.status) writeStatus(db, one, next, { userID })
    }
    plansChanged(db, unit.quorlID)
    if (chain.length) return undefined
    planDay(db, unit.quorlID, 'housekeeping', today)
    return db.get<{ ID: number }>(
      `SELECT works.ID FROM works JOIN routines ON routines.ID = routineID
       WHERE unitID = ? AND day = ? AND type = 'housekeeping'`,
      unit.ID,
      today,
    )?.ID
  })
}

/** What a room's state says of the work in it. */
function statusFor(work: WorkRow, room: UnitRow['housekeepingStatus'], isInspected: boolean): WorkStatus | undefined {
  const isInspection = work.routineType === 'inspection'
  switch (room) {
    case 'dirty':
      return isInspection ? 'waiting' : isToDo(work.status) || work.status === 'in_progress' ? undefined : 'open'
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
