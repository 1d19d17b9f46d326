import { hasValue } from '../../../api/common.ts'
import type { Day } from '../../../api/time/days.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { WorkStatus } from '../../../api/operations/works/steps.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { toUnixTime } from '../../core/time/localTime.ts'
import { secondsPerHour } from '../../core/time/time.ts'
import { assignWork, isReassignableSql } from '../works/assignWork.ts'
import { basicSettingsOf } from '../operationsSettings.ts'
import { findWork, type WorkRow } from '../works/rows.ts'
import { notifyAssignees, notifyNewAssignee, notifyUnassigned } from '../works/notify.ts'
import { writeStatus } from '../works/writeStatus.ts'
import { balanceWorkload, creditsIn, type StaffMember, type AssignableWork } from './balanceWorkload.ts'

export interface DayToDistribute {
  quorlID: number
  flavour: Flavour
  day: Day
  now: number
}

/** Returns noon of a day in unix seconds. Users who are absent at that time count as absent on the whole day. */
export const noonOf = (db: Database, quorlID: number, day: Day): number =>
  toUnixTime({ day, seconds: 12 * secondsPerHour }, timezoneOfQuorl(db, quorlID))
/**
 * SQL condition: the user is absent on a day, or starts working at the hotel later, since many are registered days
 * before. The arguments are SQL expressions.
 */
export const isAbsentSql = (userID: string, day: string, noon: string) =>
  `(EXISTS (SELECT 1 FROM absences WHERE absences.userID = ${userID} AND ${noon} BETWEEN startTime AND endTime)
    OR EXISTS (SELECT 1 FROM users WHERE users.ID = ${userID} AND startDate / 86400 > ${day}))`

/**
 * SQL: total credits of a user's works on a day. Rooms that others marked as done, since nobody had used them, don't
 * count. The arguments are SQL expressions. The plus keeps SQLite from reading everything that the user has ever done.
 */
export const assignedCreditsSql = (userID: string, day: string, routineID: string) =>
  `coalesce((SELECT sum(credits) FROM works
     WHERE works.userID = ${userID} AND day = ${day} AND works.routineID = ${routineID} AND (
       status NOT IN ('done', 'inactive')
       OR EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID AND +workChanges.userID = works.userID))), 0)`

/**
 * Distributes the works of a day among the users who are present. `returnedWorkID` is a work that is being sent back:
 * its new assignee gets the notification about that, and needs no other one.
 */
export function distributeWorks(db: Database, day: DayToDistribute, returnedWorkID?: number) {
  const leftWorks = unassignAbsent(db, day)
  assignOpenWorks(db, day)
  const worksToNotifyOf = leftWorks.filter(({ ID }) => {
    const isReturnedToUser = ID === returnedWorkID && findWork(db, ID)!.userID
    return !isReturnedToUser
  })
  if (worksToNotifyOf.length && hasBegun(db, day)) notifyOfReassignments(db, worksToNotifyOf, day.now)
}

/** Whether the day is today or in the past. Later days are planned in advance, so nobody is notified of changes. */
export const hasBegun = (
  db: Database,
  { quorlID, flavour, day }: Pick<DayToDistribute, 'quorlID' | 'flavour' | 'day'>,
): boolean =>
  Boolean(
    db.get(
      'SELECT 1 FROM workDays WHERE quorlID = ? AND flavour = ? AND day = ? AND hasBegun = 1',
      quorlID,
      flavour,
      day,
    ),
  )

/**
 * Notifies the new assignees of these works, since they don't look for new rooms in their lists during the day. If
 * there is no new assignee, notifies the managers. The notifications come from the previous assignee.
 */
function notifyOfReassignments(db: Database, leftWorks: LeftWork[], time: number) {
  for (const [previousAssignee, theirWorks] of Map.groupBy(leftWorks, work => work.userID)) {
    const actor = { userID: previousAssignee, time }
    const currentWorks = theirWorks.map(({ ID }) => findWork(db, ID)!)
    for (const [newAssignee, works] of Map.groupBy(currentWorks, work => work.userID)) {
      if (newAssignee) notifyNewAssignee(db, works, newAssignee, actor)
      else notifyUnassigned(db, works, actor)
    }
  }
}

interface LeftWork {
  ID: number
  status: WorkStatus
  /** The previous assignee. */
  userID: number
}

/**
 * Unassigns the works of users who no longer do such work, or are absent on this day. If they are absent, or have left
 * the hotel, that includes work in progress. Works that were assigned by hand (`isHandedOver`) stay, but that flag is
 * reset when somebody reports an absence, or leaves the group or the hotel.
 */
function unassignAbsent(db: Database, { quorlID, flavour, day, now }: DayToDistribute): LeftWork[] {
  const leftWorks = db.all<LeftWork>(
    `SELECT ID, status, userID FROM works
     WHERE quorlID = ?1 AND flavour = ?2 AND day = ?3 AND userID IS NOT NULL AND isHandedOver = 0 AND (
       ${isReassignableSql} AND NOT EXISTS (
         SELECT 1 FROM routineHelpers AS helpers
         WHERE helpers.userID = works.userID AND helpers.routineID = works.routineID)
       OR (${isReassignableSql} OR status = 'in_progress') AND (${isAbsentSql('works.userID', '?3', '?4')} OR EXISTS (
         SELECT 1 FROM memberships
         WHERE memberships.userID = works.userID AND memberships.quorlID = ?1 AND isActivated = '0')))`,
    quorlID,
    flavour,
    day,
    noonOf(db, quorlID, day),
  )
  for (const { ID, status } of leftWorks) {
    if (status === 'in_progress') writeStatus(db, findWork(db, ID)!, 'paused', { time: now })
    assignWork(db, ID, null, { isHandedOver: false, time: now })
  }
  return leftWorks
}

interface OpenWork extends AssignableWork {
  routineID: number
  userID: number | null
}

/**
 * Assigns unassigned works, and works that can still be reassigned, to the users who are present. Does nothing if users
 * take works themselves.
 */
function assignOpenWorks(db: Database, { quorlID, flavour, day, now }: DayToDistribute) {
  if (flavour === 'ppm' && hasValue(basicSettingsOf(db, quorlID, 'ppm').preAssignment)) return
  // Works that the app assigned, and that nobody has started, may be reassigned to make space.
  const openWorks = db.all<OpenWork>(
    `SELECT works.ID, routineID, sectionID, credits, userID, status = 'rework' AS isSentBack FROM works JOIN workUnits ON workUnits.ID = unitID
     WHERE works.quorlID = ? AND flavour = ? AND day = ? AND isHandedOver = 0 AND ${isReassignableSql}
       AND (userID IS NULL OR NOT EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID))
     ORDER BY sectionID, unitID`,
    quorlID,
    flavour,
    day,
  )
  for (const [routineID, works] of Map.groupBy(openWorks, work => work.routineID)) {
    const unassignedWorks = works.filter(({ userID }) => !userID)
    if (!unassignedWorks.length) continue
    const staff = loadPresentStaff(db, routineID, day, noonOf(db, quorlID, day), works)
    const currentAssignees = new Map(works.map(({ ID, userID }) => [ID, userID]))
    for (const [workID, userID] of balanceWorkload(unassignedWorks, staff)) {
      if (currentAssignees.get(workID) === userID) continue
      assignWork(db, workID, userID, { isHandedOver: false, time: now })
    }
  }
}

/** Returns the users who do this routine and are present, with those of the `openWorks` that they have already. */
function loadPresentStaff(
  db: Database,
  routineID: number,
  day: Day,
  noon: number,
  openWorks: OpenWork[],
): StaffMember[] {
  const helpers = db.all<{ userID: number; sections: string; freeCredits: number }>(
    `SELECT helpers.userID, sections, capacity - ${assignedCreditsSql('helpers.userID', '?2', '?1')} AS freeCredits
     FROM routineHelpers AS helpers WHERE routineID = ?1 AND NOT ${isAbsentSql('helpers.userID', '?2', '?3')}
     ORDER BY helpers.userID`,
    routineID,
    day,
    noon,
  )
  return helpers.map(({ userID, sections, freeCredits }) => {
    const works = openWorks.filter(work => work.userID === userID)
    // The open works can be reassigned, so they don't reduce the capacity.
    return { userID, sections: JSON.parse(sections), works, capacity: freeCredits + creditsIn(works) }
  })
}

interface ShareableWork extends OpenWork {
  userID: number
  /** Whether the user who is back may take this work from its assignee. */
  isMovable: 0 | 1
  /** Whether the user who is back has worked on it before. */
  userWorkedOnIt: 0 | 1
}

/**
 * Gives a user who is back a share of the works that the app assigned to others, if nobody else has started them. First
 * come those that the user worked on, since they may still be in that room. Then it takes one work at a time from the
 * user with most work, until both have about the same, or there is no more time.
 */
export function assignShare(db: Database, dayToShare: DayToDistribute, userID: number) {
  const { quorlID, flavour, day, now } = dayToShare
  const assignedWorks = db.all<ShareableWork>(
    `SELECT works.ID, routineID, works.userID, sectionID, credits,
       EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID AND workChanges.userID = ?4) AS userWorkedOnIt,
       isHandedOver = 0
         AND NOT EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID AND workChanges.userID != ?4)
         AND EXISTS (SELECT 1 FROM routineHelpers AS helpers
           WHERE helpers.userID = ?4 AND helpers.routineID = works.routineID AND (
             sections = '[]' OR coalesce(sectionID, 0) IN (SELECT value FROM json_each(sections)))) AS isMovable
     FROM works JOIN workUnits ON workUnits.ID = unitID
     WHERE works.quorlID = ?1 AND flavour = ?2 AND day = ?3 AND works.userID IS NOT NULL
       AND (${isReassignableSql} OR status = 'in_progress')
     ORDER BY sectionID, unitID`,
    quorlID,
    flavour,
    day,
    userID,
  )
  const takenWorks: WorkRow[] = []
  for (const [routineID, works] of Map.groupBy(assignedWorks, work => work.routineID)) {
    const helper = db.get<{ freeCredits: number }>(
      `SELECT capacity - ${assignedCreditsSql('?1', '?2', '?3')} AS freeCredits FROM routineHelpers WHERE userID = ?1 AND routineID = ?3`,
      userID,
      day,
      routineID,
    )
    let freeCredits = helper?.freeCredits ?? 0
    let nextWork = findWorkToTake(works, userID, freeCredits)
    while (nextWork) {
      // Read the work before it is reassigned: the previous assignee is notified.
      takenWorks.push(findWork(db, nextWork.ID)!)
      assignWork(db, nextWork.ID, userID, { isHandedOver: false, time: now })
      nextWork.userID = userID
      freeCredits -= nextWork.credits
      nextWork = findWorkToTake(works, userID, freeCredits)
    }
  }
  if (takenWorks.length && hasBegun(db, dayToShare)) notifyAssignees(db, takenWorks, 'takeOff', { userID, time: now })
}

/** Returns the next work that a user should take from a colleague. Undefined if the user has enough to do. */
function findWorkToTake(works: ShareableWork[], userID: number, freeCredits: number): ShareableWork | undefined {
  const loads = new Map<number, number>()
  for (const work of works) loads.set(work.userID, (loads.get(work.userID) ?? 0) + work.credits)

  const candidates = works.filter(work => work.isMovable && work.userID !== userID && work.credits <= freeCredits)
  const [next] = candidates.sort(
    (a, b) => b.userWorkedOnIt - a.userWorkedOnIt || loads.get(b.userID)! - loads.get(a.userID)!,
  )
  if (!next || next.userWorkedOnIt) return next
  const colleaguesLoad = loads.get(next.userID)! - next.credits
  const ownLoad = (loads.get(userID) ?? 0) + next.credits
  return colleaguesLoad >= ownLoad ? next : undefined
}
