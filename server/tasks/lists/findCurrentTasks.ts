import type { TaskListRequest } from '../../../api/tasks/tasks.ts'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { currentUntil } from '../rows.ts'
import type { TaskList } from '../taskLists.ts'
import { chunkSize, findTasks } from './findTasks.ts'
import { quorlOfFilter, type Reader } from './listSources.ts'

/**
 * A daily task has many future occurrences, and a daily repair also keeps all that were missed. So search many more than
 * are shown.
 */
const maxOccurrences = 20_000

/**
 * Returns the open tasks that match the request, but only one occurrence of each series: the current one, or the next one
 * if the current one is done.
 */
export function findCurrentTasks(
  db: Database,
  list: TaskList,
  reader: Reader,
  request: TaskListRequest,
  limit = chunkSize,
): number[] {
  const { eventIDs } = findTasks(db, list, reader, request, maxOccurrences)
  const quorlID = quorlOfFilter(db, request)
  const timezone = quorlID ? timezoneOfQuorl(db, quorlID) : reader.timezone
  const currentIDs = currentOccurrences(db, eventIDs, timezone)
  return eventIDs.filter(eventID => currentIDs.has(eventID)).slice(0, limit)
}

/**
 * Returns the current occurrence of each series out of these open ones. The rule is that of `currentOccurrenceSql`,
 * which would take seconds for many series that have been running for years.
 */
function currentOccurrences(db: Database, eventIDs: number[], timezone: string): Set<number> {
  const rows = db.all<{ eventID: number }>(
    `WITH open AS (
       SELECT eventID, taskID, deadline FROM taskDays WHERE eventID IN (SELECT value FROM json_each(?1))),
     lastDue AS (
       SELECT taskID, max(deadline) AS deadline FROM taskDays
       WHERE taskID IN (SELECT taskID FROM open) AND deadline < ?2
         AND (isDone = 1 OR eventID IN (SELECT eventID FROM open))
       GROUP BY taskID)
     SELECT eventID, min(open.deadline) FROM open LEFT JOIN lastDue USING (taskID)
     WHERE open.deadline >= coalesce(lastDue.deadline, 0) GROUP BY taskID`,
    JSON.stringify(eventIDs),
    currentUntil(timezone),
  )
  return new Set(rows.map(({ eventID }) => eventID))
}
