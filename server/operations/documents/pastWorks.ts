import type { Day } from '../../../api/time/days.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import { isFinished, type WorkStatus } from '../../../api/operations/works/steps.ts'
import { yieldToEventLoop } from '../../core/concurrency/yieldToEventLoop.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { toUnixTime } from '../../core/time/localTime.ts'
import { breaksBetween, maxSessionSeconds, workedSeconds } from '../times/breaks.ts'
import { isFollowedSql } from '../works/rows.ts'

/** A past work, as reports show it. */
export interface ReportedWork {
  ID: number
  day: Day
  unit: string
  /** Name of the maintenance task. */
  task: string | null
  routineID: number
  /** Type of the routine. Each type has its own names for the states. */
  routineType: string
  conditions: string
  flags: string
  workStatus: WorkStatus
  userID: number | null
  credits: number
  isFollowed: 0 | 1
  /** When the assignee started. */
  startTime?: number
  /** When the work was finished, after the assignee's last session. */
  endTime?: number
  /** Duration of all sessions of the assignee, including rework. */
  seconds?: number
}

interface WorkSession {
  workID: number
  start: number
  end: number | null
  doneTime: number | null
}

/**
 * The sessions of a day, which are the times when the current assignee was working. If a room is cleaned again because
 * its guest has left after the first cleaning, only the second cleaning counts.
 */
const sessionsSql = `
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

/** Loads the works of some days, one day at a time, and lets the event loop run in between. */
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
         status AS workStatus, userID, credits, ${isFollowedSql} AS isFollowed,
         (SELECT name FROM roomTypes WHERE ID = works.roomTypeID) AS task
       FROM works JOIN workUnits ON workUnits.ID = unitID JOIN routines ON routines.ID = routineID
       WHERE works.quorlID = ? AND works.flavour = ? AND day = ?
       ORDER BY unitID, routineID`,
      quorlID,
      flavour,
      day,
    )
    const sessionsByWork = Map.groupBy(db.all<WorkSession>(sessionsSql, quorlID, flavour, day), ({ workID }) => workID)
    const dayStart = toUnixTime({ day, seconds: 0 }, timezone)
    const dayEnd = toUnixTime({ day: day + 1, seconds: 0 }, timezone)
    const secondsWithoutBreaks = workedSeconds(breaksBetween(db, quorlID, dayStart, dayEnd))

    const reportedWorks = works.map(work => {
      const sessions = sessionsByWork.get(work.ID)
      return sessions ? withTimes(work, sessions, flavour, secondsWithoutBreaks) : work
    })
    yield { day, works: reportedWorks }
    await yieldToEventLoop()
  }
}

/** Adds when the assignee started and finished a work, and how long it took. */
function withTimes(
  work: ReportedWork,
  sessions: WorkSession[],
  flavour: Flavour,
  secondsWithoutBreaks: ReturnType<typeof workedSeconds>,
): ReportedWork {
  const startTime = sessions[0]!.start
  const { doneTime } = sessions.at(-1)!
  if (!doneTime || !isFinished(work.workStatus)) return { ...work, startTime }

  const durations = sessions.map(({ start, end }) => secondsWithoutBreaks(work.userID, start, end!))
  // A housekeeping session that takes too long was never ended. Maintenance may take a whole day.
  const isForgotten = flavour === 'housekeeping' && durations.some(seconds => seconds > maxSessionSeconds)
  const seconds = isForgotten ? undefined : durations.reduce((sum, duration) => sum + duration)
  return { ...work, startTime, endTime: doneTime, seconds }
}

/** Returns how many minutes the work took. Null if it isn't finished, or if the assignee forgot to end it. */
export const minutesOf = ({ seconds }: ReportedWork): number | null =>
  seconds === undefined ? null : Math.round(seconds / 60)
