import type { Answer } from '../../api/common.ts'
import type { DeleteRepeatsRequest, RepeatDaysAnswer, TaskDeleteRequest } from '../../api/tasks/taskEditing.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { inBatches } from '../core/concurrency/renderInWorker.ts'
import type { Database } from '../core/data/database.ts'
import { timezoneOfQuorl } from '../core/org/people.ts'
import { sessionOf } from '../core/org/access.ts'
import { idSchema, objectSchema } from '../core/requests/schemas.ts'
import { localTime, toUnixTime, formatDay, type Day } from '../core/time/localTime.ts'
import { unixNow } from '../core/time/time.ts'
import { recordChange } from '../entries/editing/edits.ts'
import { taskSeriesKind } from './changing/series.ts'
import { endSeriesBefore, removeDays, removeOccurrence } from './series/removeOccurrences.ts'
import { notifyOfDeletion } from './changing/seriesNotifications.ts'
import { occurrenceKeySchema, deleteBody, openTask, requireTaskRight } from './openTask.ts'
import { findAnyOccurrence, findOccurrence, laterOccurrences, taskRef, type OccurrenceRow } from './rows.ts'

const formatSlashed = (day: Day): string => formatDay(day).replaceAll('-', '/')

/** Routes that delete tasks, and single occurrences of repeating ones. */
export function taskDeleteRoutes(app: FastifyInstance) {
  app.post('/tasks2/delete', { schema: { body: deleteBody } }, (request): Answer => {
    deleteTask(request, request.body.editOptions)
    return { success: true }
  })

  app.post('/tasks2/getRepeats', { schema: { body: occurrenceKeySchema } }, (request): RepeatDaysAnswer => {
    const occurrence = openTask(request, request.body, findAnyOccurrence)
    return { success: true, repeats: repeatDaysOf(app.db, occurrence) }
  })

  const deleteRepeatsBody = objectSchema<DeleteRepeatsRequest>({
    taskID: idSchema,
    dayIDs: { type: 'array', items: idSchema, maxItems: 10_000 },
  })
  app.post('/tasks2/deleteRepeats', { schema: { body: deleteRepeatsBody } }, async (request): Promise<Answer> => {
    await deleteOccurrences(request, request.body)
    return { success: true }
  })
}

/** Deletes an occurrence, alone or with all later ones, and notifies users. */
function deleteTask(request: FastifyRequest, { editMode, ...key }: TaskDeleteRequest['editOptions']) {
  const { db } = request.server
  const occurrence = requireTaskRight('manage', request, key)
  db.transaction(() => {
    // Record the change of the earlier occurrences, too: their repeat rule now ends before this occurrence.
    if (editMode === 'future') recordChange(request, taskRef(occurrence))
    removeOccurrence(db, taskSeriesKind, occurrence, editMode, dayIDs => {
      const deleted = dayIDs.map(dayID => findOccurrence(db, occurrence.taskID, dayID)!)
      // If some later ones remain, the notification must not say that all of them were cancelled.
      const mode = hasRemainingOccurrences(db, occurrence, dayIDs) ? 'onlyMe' : editMode
      notifyOfDeletion(db, deleted, sessionOf(request).userID, { mode })
    })
  })
}

/** Whether users still have to do a later occurrence after these are deleted. Those in progress aren't deleted. */
function hasRemainingOccurrences(db: Database, occurrence: OccurrenceRow, deletedDayIDs: number[]): boolean {
  const remains = ({ deadline, state, dayID }: OccurrenceRow) =>
    deadline > occurrence.deadline && state !== 'done' && !deletedDayIDs.includes(dayID)
  return laterOccurrences(db, occurrence).some(remains)
}

/** Returns the occurrences of a task, from which the user selects those to delete. */
function repeatDaysOf(db: Database, { taskID, quorlID }: OccurrenceRow): RepeatDaysAnswer['repeats'] {
  const timezone = timezoneOfQuorl(db, quorlID)
  const occurrences = db.all<Pick<OccurrenceRow, 'dayID' | 'planned' | 'deadline' | 'state'>>(
    `SELECT dayID, planned, deadline, state FROM taskDays WHERE taskID = ? AND (dayID OR deadline)
     ORDER BY iif(deadline, deadline, planned * 86400)`,
    taskID,
  )
  // Return the current date of each occurrence. The one in its ID is the original date, and the occurrence may have
  // been moved.
  return occurrences.map(({ dayID, planned, deadline, state }) => ({
    d: formatSlashed(deadline ? localTime(deadline, timezone).day : planned),
    startDayID: dayID,
    statusType: state,
    initialState: state,
  }))
}

/** Deletes single occurrences of a task in batches, and notifies users. */
async function deleteOccurrences(request: FastifyRequest, { taskID, dayIDs }: DeleteRepeatsRequest) {
  const { db } = request.server
  const { taskID: ID, quorlID } = openTask(request, { taskID }, findAnyOccurrence)
  const requestedDayIDs = dayIDs.map(Number)
  // Check the right for every occurrence, since each may have another creator. Skip those that are already deleted.
  for await (const batch of inBatches(requestedDayIDs, 20)) {
    const existing = batch.filter(dayID => findOccurrence(db, ID, dayID)?.dayID === dayID)
    for (const dayID of existing) requireTaskRight('manage', request, { taskID, dayID })
  }

  // Only the next occurrences of a series are stored. A user who deletes all of them wants the series to end.
  const upcoming = selectableDayIDs(db, ID, quorlID)
  const deletesAll = upcoming.length > 1 && upcoming.every(dayID => requestedDayIDs.includes(dayID))
  if (deletesAll) {
    const firstUpcoming = findOccurrence(db, ID, upcoming[0]!)!
    db.transaction(() => {
      // Record the change of the earlier occurrences: their repeat rule now ends before this occurrence.
      recordChange(request, taskRef(firstUpcoming))
      endSeriesBefore(db, taskSeriesKind, firstUpcoming)
    })
  }

  const notified = new Set<number>()
  for await (const batch of inBatches(requestedDayIDs, 20)) {
    db.transaction(() => {
      const occurrences = batch
        .map(dayID => findOccurrence(db, ID, dayID))
        .filter(occurrence => occurrence !== undefined)
        .filter(({ dayID }) => batch.includes(dayID))
      notifyOfDeletion(db, occurrences, sessionOf(request).userID, { notified })
      removeDays(db, taskSeriesKind, ID, batch)
    })
  }
}

/** Returns the upcoming occurrences that "Select all" includes: not today's, and none in progress. */
function selectableDayIDs(db: Database, taskID: number, quorlID: number): number[] {
  const timezone = timezoneOfQuorl(db, quorlID)
  const tomorrow = localTime(unixNow(), timezone).day + 1
  const upcoming = db.all<Pick<OccurrenceRow, 'dayID'>>(
    `SELECT dayID FROM taskDays WHERE taskID = ? AND isDone = 0 AND state != 'inProcess' AND deadline >= ?
     ORDER BY planned`,
    taskID,
    toUnixTime({ day: tomorrow, seconds: 0 }, timezone),
  )
  return upcoming.map(({ dayID }) => dayID)
}
