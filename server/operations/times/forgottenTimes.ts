import type { Database } from '../../core/data/database.ts'
import { secondsPerHour, unixNow } from '../../core/time/time.ts'

/** In seconds. If working time or a break is longer, the user forgot to end it. */
export const maxTimeSeconds = 14 * secondsPerHour

/** SQL: the steps, answers and comments of user ?1 after ?2 and until ?3. */
const actionsSql = `
  SELECT createTime AS time, newStatus = 'in_progress' AS isBegin FROM workChanges
    WHERE userID = ?1 AND createTime > ?2 AND createTime <= ?3
  UNION ALL SELECT createTime, 1 FROM questResponses
    WHERE activeUserID = ?1 AND createTime > ?2 AND createTime <= ?3
  UNION ALL SELECT timestamp, action = 'process' FROM activities
    WHERE userID = ?1 AND timestamp > ?2 AND timestamp <= ?3 AND kind IN ('task', 'workGroup')`

/**
 * Ends working times and breaks that users forgot to end. A break ends when the user starts or answers something, at
 * the latest with the working time. Working time ends with the user's last action.
 */
export function endForgotten(db: Database) {
  const running = db.all<{ ID: number; userID: number; type: 'work' | 'pause'; startTime: number }>(
    'SELECT ID, userID, type, startTime FROM workTimes WHERE endTime IS NULL',
  )
  const isTooLong = (startTime: number) => startTime + maxTimeSeconds <= unixNow()
  for (const { ID, userID, type, startTime } of running) {
    if (type === 'work' && !isTooLong(startTime)) continue
    const { begin, first, last } = db.get<Record<'begin' | 'first' | 'last', number | null>>(
      `SELECT min(iif(isBegin, time, NULL)) AS begin, min(time) AS first, max(time) AS last FROM (${actionsSql})`,
      userID,
      startTime,
      startTime + maxTimeSeconds,
    )!
    if (type === 'pause' && begin) db.update('workTimes', ID, { endTime: begin })
    else if (isTooLong(startTime)) {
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
