import { hasValue } from '../../../api/common.ts'
import type { Day } from '../../../api/time/days.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { WorkStatus } from '../../../api/operations/works/steps.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { momentOf } from '../../core/time/localTime.ts'
import { hour } from '../../core/time/time.ts'
import { giveWork, isLeftBehind } from '../works/giveWork.ts'
import { basicSettingsOf } from '../module.ts'
import { findWork, type WorkRow } from '../works/rows.ts'
import { tellHolders, tellOfGift, tellOfReturn } from '../works/tell.ts'
import { writeStatus } from '../works/writeStatus.ts'
import { allot, creditsIn, type Helper, type ToAllot } from './allot.ts'

export interface DayToShare {
  quorlID: number
  flavour: Flavour
  day: Day
  now: number
}

/** Whoever is away then is away on that day. */
export const noonOf = (db: Database, quorlID: number, day: Day): number =>
  momentOf({ day, seconds: 12 * hour }, timezoneOfQuorl(db, quorlID))
/** In SQL, with the names of three values. Many people are registered days before they begin. */
export const isAway = (userID: string, day: string, noon: string) =>
  `(EXISTS (SELECT 1 FROM absences WHERE absences.userID = ${userID} AND ${noon} BETWEEN startTime AND endTime)
    OR EXISTS (SELECT 1 FROM users WHERE users.ID = ${userID} AND startDate / 86400 > ${day}))`

/**
 * In SQL, with the names of three values: what somebody's work of a day counts. Rooms that others have called done, since
 * nobody had used them, take none of her time. The plus keeps SQLite from reading all that she has ever done.
 */
export const creditsOf = (userID: string, day: string, routineID: string) =>
  `coalesce((SELECT sum(credits) FROM works
     WHERE works.userID = ${userID} AND day = ${day} AND works.routineID = ${routineID} AND (
       status NOT IN ('done', 'inactive')
       OR EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID AND +workChanges.userID = works.userID))), 0)`

/**
 * Lets those who are there on a day have what is to be done on it. Whoever has the work `againID` by then hears why it is to
 * be done again: that is enough.
 */
export function share(db: Database, day: DayToShare, againID?: number) {
  const taken = takeBack(db, day)
  handOut(db, day)
  const left = taken.filter(({ ID }) => ID !== againID || !findWork(db, ID)!.userID)
  if (left.length && hasBegun(db, day)) tellOfLeaving(db, left, day.now)
}

export const hasBegun = (db: Database, { quorlID, flavour, day }: Pick<DayToShare, 'quorlID' | 'flavour' | 'day'>) =>
  !!db.get(
    'SELECT 1 FROM workDays WHERE quorlID = ? AND flavour = ? AND day = ? AND hasBegun = 1',
    quorlID,
    flavour,
    day,
  )

/** In the middle of a day, nobody looks for new rooms in her list. */
function tellOfLeaving(db: Database, left: LeftWork[], time: number) {
  for (const [userID, hers] of Map.groupBy(left, one => one.userID)) {
    const works = hers.map(({ ID }) => findWork(db, ID)!)
    for (const [holder, some] of Map.groupBy(works, work => work.userID)) {
      if (holder) tellOfGift(db, some, holder, { userID, time })
      else tellOfReturn(db, some, { userID, time })
    }
  }
}

interface LeftWork {
  ID: number
  status: WorkStatus
  /** Who had it. */
  userID: number
}

/**
 * What was given to somebody who no longer does such work, or isn't there on this day, goes back to the others. Whoever has
 * gone home ill, or no longer works here, doesn't finish the room that she was in either.
 */
function takeBack(db: Database, { quorlID, flavour, day, now }: DayToShare): LeftWork[] {
  const left = db.all<LeftWork>(
    `SELECT ID, status, userID FROM works
     WHERE quorlID = ?1 AND flavour = ?2 AND day = ?3 AND userID IS NOT NULL AND isHandedOver = 0 AND (
       ${isLeftBehind} AND NOT EXISTS (
         SELECT 1 FROM routineHelpers AS helpers
         WHERE helpers.userID = works.userID AND helpers.routineID = works.routineID)
       OR (${isLeftBehind} OR status = 'in_progress') AND (${isAway('works.userID', '?3', '?4')} OR EXISTS (
         SELECT 1 FROM memberships
         WHERE memberships.userID = works.userID AND memberships.quorlID = ?1 AND isActivated = '0')))`,
    quorlID,
    flavour,
    day,
    noonOf(db, quorlID, day),
  )
  for (const { ID, status } of left) {
    if (status === 'in_progress') writeStatus(db, findWork(db, ID)!, 'paused', { time: now })
    giveWork(db, ID, null, { isHandedOver: false, time: now })
  }
  return left
}

interface OpenWork extends ToAllot {
  routineID: number
  userID: number | null
}

/** Gives what nobody has to those who are there on this day, unless people take it themselves. */
function handOut(db: Database, { quorlID, flavour, day, now }: DayToShare) {
  if (flavour === 'ppm' && hasValue(basicSettingsOf(db, quorlID, 'ppm').preAssignment)) return
  // What the app itself has given, and nobody has touched, may go to somebody else to make room.
  const open = db.all<OpenWork>(
    `SELECT works.ID, routineID, sectionID, credits, userID, status = 'rework' AS isSentBack FROM works JOIN workUnits ON workUnits.ID = unitID
     WHERE works.quorlID = ? AND flavour = ? AND day = ? AND isHandedOver = 0 AND ${isLeftBehind}
       AND (userID IS NULL OR NOT EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID))
     ORDER BY sectionID, unitID`,
    quorlID,
    flavour,
    day,
  )
  for (const [routineID, works] of Map.groupBy(open, work => work.routineID)) {
    const free = works.filter(({ userID }) => !userID)
    if (!free.length) continue
    const staff = db
      .all<Omit<Helper, 'sections' | 'works'> & { sections: string }>(
        `SELECT helpers.userID, sections, capacity - ${creditsOf('helpers.userID', '?2', '?1')} AS capacity
         FROM routineHelpers AS helpers WHERE routineID = ?1 AND NOT ${isAway('helpers.userID', '?2', '?3')}
         ORDER BY helpers.userID`,
        routineID,
        day,
        noonOf(db, quorlID, day),
      )
      .map(({ capacity, ...one }) => {
        const own = works.filter(({ userID }) => userID === one.userID)
        return {
          ...one,
          sections: JSON.parse(one.sections) as number[],
          works: own,
          capacity: capacity + creditsIn(own),
        }
      })
    const holders = new Map(works.map(({ ID, userID }) => [ID, userID]))
    for (const [ID, userID] of allot(free, staff)) {
      if (holders.get(ID) !== userID) giveWork(db, ID, userID, { isHandedOver: false, time: now })
    }
  }
}

/**
 * Whoever comes back gets what the app gave to others and nobody else has touched: first what she was at, since she may still
 * be in that room, then one work at a time from whoever has most to do where she works, until she has about as much, or no
 * more time.
 */
export function takeShare(db: Database, shared: DayToShare, userID: number) {
  const { quorlID, flavour, day, now } = shared
  const toDo = db.all<OpenWork & { userID: number; isMovable: 0 | 1; wasHers: 0 | 1 }>(
    `SELECT works.ID, routineID, works.userID, sectionID, credits,
       EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID AND workChanges.userID = ?4) AS wasHers,
       isHandedOver = 0
         AND NOT EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID AND workChanges.userID != ?4)
         AND EXISTS (SELECT 1 FROM routineHelpers AS helpers
           WHERE helpers.userID = ?4 AND helpers.routineID = works.routineID AND (
             sections = '[]' OR coalesce(sectionID, 0) IN (SELECT value FROM json_each(sections)))) AS isMovable
     FROM works JOIN workUnits ON workUnits.ID = unitID
     WHERE works.quorlID = ?1 AND flavour = ?2 AND day = ?3 AND works.userID IS NOT NULL
       AND (${isLeftBehind} OR status = 'in_progress')
     ORDER BY sectionID, unitID`,
    quorlID,
    flavour,
    day,
    userID,
  )
  const taken: WorkRow[] = []
  for (const [routineID, works] of Map.groupBy(toDo, work => work.routineID)) {
    const helper = db.get<{ time: number }>(
      `SELECT capacity - ${creditsOf('?1', '?2', '?3')} AS time FROM routineHelpers WHERE userID = ?1 AND routineID = ?3`,
      userID,
      day,
      routineID,
    )
    let time = helper?.time ?? 0
    for (;;) {
      const loads = new Map([...Map.groupBy(works, work => work.userID)].map(([who, all]) => [who, creditsIn(all)]))
      const [next] = works
        .filter(work => work.isMovable && work.userID !== userID && work.credits <= time)
        .sort((one, other) => other.wasHers - one.wasHers || loads.get(other.userID)! - loads.get(one.userID)!)
      if (!next) break
      if (!next.wasHers && loads.get(next.userID)! - next.credits < (loads.get(userID) ?? 0) + next.credits) break
      next.userID = userID
      time -= next.credits
      taken.push(findWork(db, next.ID)!)
      giveWork(db, next.ID, userID, { isHandedOver: false, time: now })
    }
  }
  if (taken.length && hasBegun(db, shared)) tellHolders(db, taken, 'takeOff', { userID, time: now })
}
