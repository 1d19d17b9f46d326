import type { Database } from '../../core/data/database.ts'
import { secondsPerMinute, unixNow } from '../../core/time/time.ts'
import { optionsOf, readOccurrenceHeads, type OccurrenceRow } from '../rows.ts'
import { dispatchersFor, setDispatchers, updateParticipants } from './recipients/participants.ts'

type NewDay = Pick<OccurrenceRow, 'taskID' | 'dayID' | 'planned' | 'versionID' | 'deadline'>

const versionColumnsSql = 'type, createrID, createTime, priority, categoryID, locationID, isPublic'

/** Creates an occurrence with its recipients, observers, dispatchers and alarms. Returns it without its text. */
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
  const occurrence = () => readOccurrenceHeads(db, [Number(lastInsertRowid)])[0]!
  const dispatchers = dispatchersFor(db, occurrence())
  // A dispatcher's own tasks don't have to be dispatched.
  if (!dispatchers.includes(occurrence().createrID)) setDispatchers(db, occurrence(), dispatchers)
  updateParticipants(db, occurrence())
  scheduleAlarms(db, occurrence(), since)
  return occurrence()
}

/**
 * Schedules the reminders and the escalation of a task. An escalation that isn't relative to the deadline is counted
 * from `since`; without `since`, it keeps its time.
 */
export function scheduleAlarms(db: Database, occurrence: OccurrenceRow, since?: number) {
  const { reminder, escalationType, escalationTime } = optionsOf(occurrence)
  const start = escalationType === 'deadline' ? occurrence.deadline : since
  const keptType = start === undefined ? 'escalation' : ''
  db.run('DELETE FROM taskAlarms WHERE eventID = ? AND type != ?', occurrence.eventID, keptType)
  // Templates have no alarms.
  if (occurrence.isTemplate) return
  const { deadline } = occurrence
  const isSet = (minutes: unknown) => minutes !== undefined && minutes !== '' && Number.isFinite(Number(minutes))
  const add = (type: string, time: number) => {
    if (time <= unixNow()) return
    db.run('INSERT INTO taskAlarms (eventID, type, time) VALUES (?, ?, ?)', occurrence.eventID, type, time)
  }
  if (deadline) {
    for (const [role, minutes] of Object.entries(reminder)) {
      if (isSet(minutes)) add(role, deadline - Number(minutes) * secondsPerMinute)
    }
  }
  if (start && isSet(escalationTime)) add('escalation', start + Number(escalationTime) * secondsPerMinute)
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
