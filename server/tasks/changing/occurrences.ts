import type { Database } from '../../core/data/database.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { optionsOf, readOccurrenceHeads, type OccurrenceRow } from '../rows.ts'
import { dispatchersFor, setDispatchers, updateParticipants } from './recipients/participants.ts'

type NewDay = Pick<OccurrenceRow, 'taskID' | 'dayID' | 'planned' | 'versionID' | 'deadline'>

const versionColumnsSql = 'type, createrID, createTime, priority, categoryID, locationID, isPublic'

/**
 * Creates an occurrence with its recipients, observers, dispatchers and alarms. Returns it without its text. For
 * `since`, see `scheduleAlarms()`.
 */
export function addOccurrence(
  db: Database,
  { taskID, dayID, planned, versionID, deadline }: NewDay,
  since: number,
): OccurrenceRow {
  const { lastInsertRowid } = db.run(
    `INSERT INTO taskDays (taskID, dayID, planned, versionID, deadline, state, stateTime, quorlID, list, ${versionColumnsSql})
     SELECT tasks.ID, ?, ?, taskVersions.ID, ?, 'inProgress', ?, quorlID, list, ${versionColumnsSql}
     FROM tasks JOIN taskVersions ON taskVersions.ID = ? WHERE tasks.ID = ?`,
    dayID,
    planned,
    deadline,
    unixNow(),
    versionID,
    taskID,
  )
  // Each step changes the occurrence, so load it again for the next one.
  const reload = () => readOccurrenceHeads(db, [Number(lastInsertRowid)])[0]!
  const dispatchers = dispatchersFor(db, reload())
  // A dispatcher's own tasks don't have to be dispatched.
  if (!dispatchers.includes(reload().createrID)) setDispatchers(db, reload(), dispatchers)
  updateParticipants(db, reload())
  scheduleAlarms(db, reload(), since)
  return reload()
}

/**
 * Schedules the reminders and the escalation of a task. An escalation that isn't relative to the deadline is counted
 * from `since`; without `since`, it keeps its time.
 */
export function scheduleAlarms(db: Database, occurrence: OccurrenceRow, since?: number) {
  const { eventID, deadline, isTemplate } = occurrence
  const { reminder, escalationType, escalationTime } = optionsOf(occurrence)
  const escalationStart = escalationType === 'deadline' ? deadline : since
  const keptType = escalationStart === undefined ? 'escalation' : ''
  db.run('DELETE FROM taskAlarms WHERE eventID = ? AND type != ?', eventID, keptType)
  // Templates have no alarms.
  if (isTemplate) return

  if (deadline) {
    for (const [role, minutes] of Object.entries(reminder)) {
      if (isDuration(minutes)) addAlarm(db, eventID, role, deadline - Number(minutes) * secondsPerMinute)
    }
  }
  if (escalationStart && isDuration(escalationTime)) {
    addAlarm(db, eventID, 'escalation', escalationStart + Number(escalationTime) * secondsPerMinute)
  }
}

/** Whether a setting is a number of minutes, and not "no" or empty. */
const isDuration = (minutes: unknown): boolean =>
  minutes !== undefined && minutes !== '' && Number.isFinite(Number(minutes))

/** Adds an alarm, unless its time has passed. `type` is "escalation", or the role of the users to remind. */
function addAlarm(db: Database, eventID: number, type: string, time: number) {
  if (time <= unixNow()) return
  db.run('INSERT INTO taskAlarms (eventID, type, time) VALUES (?, ?, ?)', eventID, type, time)
}

/**
 * Copies the columns by which lists are filtered from the versions to these occurrences. Call this after the
 * occurrences have got another version, or after their version has changed.
 */
export const copyVersionColumns = (db: Database, eventIDs: number[]) =>
  db.run(
    `UPDATE taskDays SET (${versionColumnsSql}) = (SELECT ${versionColumnsSql} FROM taskVersions WHERE ID = versionID)
     WHERE eventID IN (SELECT value FROM json_each(?))`,
    JSON.stringify(eventIDs),
  )
