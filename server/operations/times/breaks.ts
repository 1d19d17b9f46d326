import type { Database } from '../../core/data/database.ts'
import { secondsPerHour } from '../../core/time/time.ts'

/** Nobody works in a room for longer without a break. After this time, the user has forgotten to finish the work. */
export const maxSessionSeconds = 4 * secondsPerHour

export interface Break {
  userID: number
  startTime: number
  endTime: number | null
}

/** Returns the breaks that users of a hotel have started in a period (Unix seconds). */
export const breaksBetween = (db: Database, quorlID: number, start: number, end: number) =>
  db.all<Break>(
    `SELECT userID, startTime, endTime FROM workTimes
     WHERE type = 'pause' AND startTime >= ? AND startTime < ?
       AND userID IN (SELECT userID FROM memberships WHERE quorlID = ?)`,
    start,
    end,
    quorlID,
  )

/** Returns a function that calculates a user's working time between two times, in seconds and without breaks. */
export function workedSeconds(breaks: Break[]) {
  const breaksByUser = Map.groupBy(breaks, ({ userID }) => userID)
  return (userID: number | null, start: number, end: number): number => {
    let seconds = end - start
    for (const pause of breaksByUser.get(userID ?? 0) ?? []) {
      const pauseStart = Math.max(start, pause.startTime)
      const pauseEnd = Math.min(end, pause.endTime ?? end)
      // The break may have been before or after this time.
      seconds -= Math.max(0, pauseEnd - pauseStart)
    }
    return seconds
  }
}
