import type { Day } from '../../../api/time/days.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import { isFinished, type WorkStatus } from '../../../api/operations/works/steps.ts'
import { nextTurn } from '../../core/aside/nextTurn.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { momentOf } from '../../core/time/localTime.ts'
import { breaksBetween, longestBout, workedSeconds } from '../times/breaks.ts'
import { isFollowed } from '../works/rows.ts'

/** A work of the past as reports tell it. */
export interface ReportedWork {
  ID: number
  day: Day
  unit: string
  /** What is done with a machine. */
  task: string | null
  routineID: number
  /** Its words for the same state differ. */
  routineType: string
  conditions: string
  flags: string
  workStatus: WorkStatus
  userID: number | null
  credits: number
  isFollowed: 0 | 1
  /** When whoever has it began. */
  startTime?: number
  /** When it was finished after she had last been at it. */
  endTime?: number
  /** How long she was at it, however often she was interrupted or sent back. */
  seconds?: number
}

interface Bout {
  workID: number
  start: number
  end: number | null
  doneTime: number | null
}

/**
 * Each time that somebody was at a work which she still has. A room that was cleaned for a guest who then left is cleaned
 * again, and only that counts.
 */
const bouts = `
  SELECT workID, begun.createTime AS start,
    (SELECT createTime FROM workChanges WHERE workID = works.ID AND ID > begun.ID ORDER BY ID LIMIT 1) AS end,
    (SELECT min(createTime) FROM workChanges
     WHERE workID = works.ID AND ID > begun.ID AND newStatus IN ('done', 'inspection_pending')) AS doneTime
  FROM works JOIN workChanges AS begun ON workID = works.ID
  WHERE quorlID = ? AND flavour = ? AND day = ? AND newStatus = 'in_progress' AND works.userID = (
    SELECT userID FROM workAssignments
    WHERE workID = works.ID AND createTime <= begun.createTime ORDER BY ID DESC LIMIT 1)
    AND NOT EXISTS (
      SELECT 1 FROM workChanges WHERE workID = works.ID AND ID > begun.ID AND newStatus IN ('done', 'inspection_pending')
        AND conditions NOT LIKE '%checkout%' AND works.conditions LIKE '%checkout%')
  ORDER BY begun.ID`

/** The works of some days in a row, one day at a time; in between others have their answers. */
export async function* worksBetween(db: Database, quorlID: number, flavour: Flavour, from: Day, to: Day) {
  const days = db.all<{ day: Day }>(
    'SELECT DISTINCT day FROM works WHERE quorlID = ? AND flavour = ? AND day BETWEEN ? AND ? ORDER BY day',
    quorlID,
    flavour,
    from,
    to,
  )
  const timezone = timezoneOfQuorl(db, quorlID)
  for (const { day } of days) {
    const works = db.all<ReportedWork>(
      `SELECT works.ID, day, workUnits.name AS unit, routineID, routines.type AS routineType, conditions, flags,
         status AS workStatus, userID, credits, ${isFollowed} AS isFollowed,
         (SELECT name FROM roomTypes WHERE ID = works.roomTypeID) AS task
       FROM works JOIN workUnits ON workUnits.ID = unitID JOIN routines ON routines.ID = routineID
       WHERE works.quorlID = ? AND works.flavour = ? AND day = ?
       ORDER BY unitID, routineID`,
      quorlID,
      flavour,
      day,
    )
    const own = Map.groupBy(db.all<Bout>(bouts, quorlID, flavour, day), ({ workID }) => workID)
    const [start, end] = [day, day + 1].map(one => momentOf({ day: one, seconds: 0 }, timezone)) as [number, number]
    const worked = workedSeconds(breaksBetween(db, quorlID, start, end))
    function timesOf({ ID, userID, workStatus }: ReportedWork) {
      const hers = own.get(ID)
      if (!hers) return {}
      const [{ start: startTime }, { doneTime }] = [hers[0]!, hers.at(-1)!]
      if (!doneTime || !isFinished(workStatus)) return { startTime }
      const each = hers.map(({ start, end }) => worked(userID, start, end!))
      // Machines may take a day.
      const isForgotten = flavour === 'housekeeping' && each.some(seconds => seconds > longestBout)
      return { startTime, endTime: doneTime, ...(!isForgotten && { seconds: each.reduce((sum, one) => sum + one) }) }
    }
    yield { day, works: works.map(work => ({ ...work, ...timesOf(work) })) }
    await nextTurn()
  }
}

/** Nothing while it isn't finished, or where she forgot to say so. */
export const minutesOf = ({ seconds }: ReportedWork): number | null =>
  seconds === undefined ? null : Math.round(seconds / 60)
