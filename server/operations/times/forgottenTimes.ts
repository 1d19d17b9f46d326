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
  const runningTimes = db.all<{ ID: number; userID: number; type: 'work' | 'pause'; startTime: number }>(
    'SELECT ID, userID, type, startTime FROM workTimes WHERE endTime IS NULL',
  )
  const isTooLong = (startTime: number) => startTime + maxTimeSeconds <= unixNow()
  for (const { ID, userID, type, startTime } of runningTimes) {
    if (type === 'work' && !isTooLong(startTime)) continue
    const { firstBegin, firstAction, lastAction } = db.get<
      Record<'firstBegin' | 'firstAction' | 'lastAction', number | null>
    >(
      `SELECT min(iif(isBegin, time, NULL)) AS firstBegin, min(time) AS firstAction, max(time) AS lastAction
       FROM (${actionsSql})`,
      userID,
      startTime,
      startTime + maxTimeSeconds,
    )!
    if (type === 'pause' && firstBegin) {
      db.update('workTimes', ID, { endTime: firstBegin })
      continue
    }
    if (!isTooLong(startTime)) continue
    const action = type === 'pause' ? firstAction : lastAction
    db.update('workTimes', ID, { endTime: action ?? startTime, isForgotten: 1 })
  }

  // End the remaining breaks whose working time has ended.
  db.run(
    `UPDATE workTimes SET endTime = max(workTimes.startTime, work.endTime)
     FROM workTimes AS work
     WHERE workTimes.type = 'pause' AND workTimes.endTime IS NULL AND work.ID = (
       SELECT ID FROM workTimes AS last WHERE last.userID = workTimes.userID AND last.type = 'work'
         AND last.startTime <= workTimes.startTime ORDER BY last.startTime DESC LIMIT 1)
       AND work.endTime IS NOT NULL`,
  )
}
