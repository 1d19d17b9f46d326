import type { Database } from '../../core/data/database.ts'
import { hour } from '../../core/time/time.ts'

/** Nobody is at a room for so long without a pause: she forgot to say that she was through. */
export const longestBout = 4 * hour

export interface Break {
  userID: number
  startTime: number
  endTime: number | null
}

/** When the people of a hotel rested. */
export const breaksBetween = (db: Database, quorlID: number, start: number, end: number) =>
  db.all<Break>(
    `SELECT userID, startTime, endTime FROM workTimes
     WHERE type = 'pause' AND startTime >= ? AND startTime < ?
       AND userID IN (SELECT userID FROM memberships WHERE quorlID = ?)`,
    start,
    end,
    quorlID,
  )

/** Tells how many seconds somebody worked between two moments, without her breaks. */
export function workedSeconds(breaks: Break[]) {
  const rests = Map.groupBy(breaks, ({ userID }) => userID)
  return (userID: number | null, start: number, end: number) =>
    (rests.get(userID ?? 0) ?? []).reduce(
      (sum, rest) => sum - Math.max(0, Math.min(end, rest.endTime ?? end) - Math.max(start, rest.startTime)),
      end - start,
    )
}
