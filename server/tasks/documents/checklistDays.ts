import type { ChecklistDays } from '../../../api/tasks/checklistStatistic.ts'
import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { sessionOf, type RequestContext } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { optionalIdSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { periodOf } from '../../core/time/period.ts'
import { unixNow } from '../../core/time/time.ts'
import { isOpen } from '../../entries/reports/report.ts'
import { openTask } from '../openTask.ts'
import { findAnyOccurrence, optionsOf, readOccurrences, type OccurrenceRow } from '../rows.ts'
import { isReadableSql, rightsOn } from '../rights.ts'

const subjectFields = {
  taskID: optionalIdSchema,
  dayID: optionalIdSchema,
  taskGroupID: optionalIdSchema,
  quorlID: optionalIdSchema,
}
const periodFields = { duration: stringSchema(60), minDate: stringSchema(20), maxDate: stringSchema(20) }
export const occurrencesSchema = { subject: objectSchema({}, subjectFields), ...periodFields }
/** Schema fields of an `OccurrencesRequest` whose `subject` isn't a separate object. */
export const flatOccurrenceFields = { ...subjectFields, ...periodFields }

export interface OccurrencesRequest {
  subject: ChecklistDays
  minDate?: string
  maxDate?: string
}

/** Which occurrences are included: a single one, its whole series, or all that were created from the same template. */
export type OccurrenceScope = 'day' | 'series' | 'template'

const reachSql: Record<OccurrenceScope, string> = {
  day: 'taskDays.eventID = $event',
  series: 'taskDays.taskID = $task',
  template: `(taskDays.taskID = $task
    OR taskDays.versionID IN (SELECT ID FROM taskVersions WHERE options ->> 'templateID' = $template))`,
}

const timeSql = 'iif(deadline, deadline, taskDays.createTime)'
/** SQL: whether an occurrence is due, or has answers already. */
export const isDueSql = `(${timeSql} <= $now
  OR EXISTS (SELECT 1 FROM questResponses WHERE kind = 'task' AND entryID = taskDays.taskID AND dayID = taskDays.dayID))`

const maxOccurrences = 20_000
const batchSize = 20

/** Returns the requested occurrence, or the current one of its series. */
const requireSubject = (request: RequestContext, { taskID, taskGroupID, dayID }: ChecklistDays) =>
  openTask(request, { taskID: taskID || taskGroupID || 0, dayID }, findAnyOccurrence)

/** Whether the user may read the requested task. */
export const mayReadSubject = (request: RequestContext, subject: ChecklistDays) =>
  isOpen(() => requireSubject(request, subject))

/** Whether the user may read all results of a task. Files generated from it can contain private ones. */
export const mayReadResults = (request: RequestContext, subject: ChecklistDays) =>
  mayReadSubject(request, subject) &&
  rightsOn(request.server.db, requireSubject(request, subject), sessionOf(request).userID).readResults

/** Returns the hotels that use the template of this task, among those that the user has access to. */
export function quorlsOfTemplate(request: RequestContext, subject: ChecklistDays): number[] {
  const { db } = request.server
  const occurrence = requireSubject(request, subject)
  const withTemplate = db.all<{ quorlID: number }>(
    `SELECT DISTINCT quorlID FROM taskVersions JOIN taskDays ON versionID = taskVersions.ID
     WHERE options ->> 'templateID' = ? AND list != 'template'`,
    optionsOf(occurrence).templateID ?? null,
  )
  const quorlIDs = new Set([occurrence.quorlID, ...withTemplate.map(({ quorlID }) => quorlID)])
  const { accessibleIDs } = visibleQuorls(db, sessionOf(request))
  return accessibleIDs.filter(quorlID => quorlIDs.has(quorlID))
}

/**
 * Finds the occurrences with a checklist in a period, sorted by time. `batches` loads those that the user may read, a
 * few at a time.
 */
export function findChecklistDays(context: RequestContext, request: OccurrencesRequest, reach: OccurrenceScope) {
  const { db } = context.server
  const session = sessionOf(context)
  const occurrence = requireSubject(context, request.subject)
  const timezone = timezoneOfQuorl(db, occurrence.quorlID)
  const { start = 0, end = Number.MAX_SAFE_INTEGER } = periodOf(timezone, {
    periodStart: request.minDate,
    periodEnd: request.maxDate,
  })
  const rows = db.find<{ eventID: number }>(
    `SELECT eventID FROM taskDays JOIN taskVersions ON taskVersions.ID = versionID
     WHERE ${reachSql[reach]} AND checklistID IS NOT NULL AND list != 'template'
       ${reach === 'day' ? '' : `AND ${timeSql} >= $start AND ${timeSql} < $end AND ${isDueSql}`}
     ORDER BY ${timeSql}, eventID LIMIT ${maxOccurrences + 1}`,
    {
      event: occurrence.eventID,
      task: occurrence.taskID,
      template: optionsOf(occurrence).templateID ?? null,
      start,
      end,
      now: unixNow(),
    },
  )
  if (rows.length > maxOccurrences)
    throw new HttpError(400, 'This is too much at once. Please choose a shorter period.')

  const quorlIDs = visibleQuorls(db, session).accessibleIDs
  async function* batches() {
    for await (const batch of inBatches(rows, batchSize)) {
      const eventIDs = batch.map(({ eventID }) => eventID)
      yield readableOccurrences(db, session.userID, quorlIDs, eventIDs)
    }
  }
  return { occurrence, timezone, batches }
}

/** Loads those of the occurrences that the user may read, out of these hotels. */
function readableOccurrences(db: Database, userID: number, quorlIDs: number[], eventIDs: number[]): OccurrenceRow[] {
  const readable = db.all<{ eventID: number }>(
    `SELECT eventID FROM taskDays WHERE eventID IN (SELECT value FROM json_each(?2))
       AND quorlID IN (SELECT value FROM json_each(?3)) AND ${isReadableSql}`,
    userID,
    JSON.stringify(eventIDs),
    JSON.stringify(quorlIDs),
  )
  const readableIDs = new Set(readable.map(({ eventID }) => eventID))
  // Keep the order of time.
  const sortedIDs = eventIDs.filter(eventID => readableIDs.has(eventID))
  return readOccurrences(db, sortedIDs)
}
