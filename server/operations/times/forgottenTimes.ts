import type { Database } from '../../core/data/database.ts'
import { hour, unixNow } from '../../core/time/time.ts'

/** Whoever works or rests for longer has forgotten to end it. */
export const longestTime = 14 * hour

/** What person ?1 did for her work after ?2 and until ?3: steps, answers and comments. */
const deeds = `
  SELECT createTime AS time, newStatus = 'in_progress' AS isBegin FROM workChanges
    WHERE userID = ?1 AND createTime > ?2 AND createTime <= ?3
  UNION ALL SELECT createTime, 1 FROM questResponses
    WHERE activeUserID = ?1 AND createTime > ?2 AND createTime <= ?3
  UNION ALL SELECT timestamp, action = 'process' FROM activities
    WHERE userID = ?1 AND timestamp > ?2 AND timestamp <= ?3 AND kind IN ('task', 'workGroup')`

/**
 * Ends what people have forgotten to end: a break when they began or answered something after it, at the latest with their
 * work; and work with the last thing that they did for it.
 */
export function endForgotten(db: Database) {
  const running = db.all<{ ID: number; userID: number; type: 'work' | 'pause'; startTime: number }>(
    'SELECT ID, userID, type, startTime FROM workTimes WHERE endTime IS NULL',
  )
  const isLate = (startTime: number) => startTime + longestTime <= unixNow()
  for (const { ID, userID, type, startTime } of running) {
    if (type === 'work' && !isLate(startTime)) continue
    const { begin, first, last } = db.get<Record<'begin' | 'first' | 'last', number | null>>(
      `SELECT min(iif(isBegin, time, NULL)) AS begin, min(time) AS first, max(time) AS last FROM (${deeds})`,
      userID,
      startTime,
      startTime + longestTime,
    )!
    if (type === 'pause' && begin) db.update('workTimes', ID, { endTime: begin })
    else if (isLate(startTime)) {
      const endTime = (type === 'pause' ? first : last) ?? startTime
      db.update('workTimes', ID, { endTime, isForgotten: 1 })
    }
  }
  db.run(
    `UPDATE workTimes SET endTime = max(workTimes.startTime, work.endTime)
     FROM workTimes AS work
     WHERE workTimes.type = 'pause' AND workTimes.endTime IS NULL AND work.ID = (
       SELECT ID FROM workTimes AS last WHERE last.userID = workTimes.userID AND last.type = 'work'
         AND last.startTime <= workTimes.startTime ORDER BY last.startTime DESC LIMIT 1)
       AND work.endTime IS NOT NULL`,
  )
}
