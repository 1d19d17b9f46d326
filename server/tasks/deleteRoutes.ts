import type { Answer } from '../../api/common.ts'
import type { DeleteRepeatsRequest, RepeatDaysAnswer } from '../../api/tasks/taskEditing.ts'
import type { FastifyInstance } from 'fastify'
import { inBatches } from '../core/concurrency/renderInWorker.ts'
import { timezoneOfQuorl } from '../core/org/people.ts'
import { sessionOf } from '../core/org/access.ts'
import { idSchema, objectSchema } from '../core/requests/schemas.ts'
import { localTime, toUnixTime, formatDay, type Day } from '../core/time/localTime.ts'
import { unixNow } from '../core/time/time.ts'
import { recordChange } from '../entries/editing/edits.ts'
import { taskSeries } from './changing/series.ts'
import { notifyOfDeletion } from './changing/seriesNotifications.ts'
import { occurrenceKeySchema, deleteBody, openTask, requireTaskRight } from './openTask.ts'
import { findAnyOccurrence, findOccurrence, laterOccurrences, taskRef, type OccurrenceRow } from './rows.ts'

const formatSlashed = (day: Day): string => formatDay(day).replaceAll('-', '/')

/** Routes that delete tasks, and single occurrences of repeating ones. */
export function taskDeleteRoutes(app: FastifyInstance) {
  const { db } = app

  app.post('/tasks2/delete', { schema: { body: deleteBody } }, (request): Answer => {
    const { editMode, ...place } = request.body.editOptions
    const occurrence = requireTaskRight('manage', request, place)
    db.transaction(() => {
      // Record the change of the earlier occurrences, too: their repeat rule now ends before this occurrence.
      if (editMode === 'future') recordChange(request, taskRef(occurrence))
      taskSeries.remove(db, occurrence, editMode, dayIDs => {
        const occurrences = dayIDs.map(dayID => findOccurrence(db, occurrence.taskID, dayID)!)
        // Occurrences in progress aren't deleted. If there are any, the notification must not say that all later ones
        // were cancelled.
        const isKept = (later: OccurrenceRow) =>
          later.deadline > occurrence.deadline && later.state !== 'done' && !dayIDs.includes(later.dayID)
        const mode = laterOccurrences(db, occurrence).some(isKept) ? 'onlyMe' : editMode
        notifyOfDeletion(db, occurrences, sessionOf(request).userID, { mode })
      })
    })
    return { success: true }
  })

  app.post('/tasks2/getRepeats', { schema: { body: occurrenceKeySchema } }, (request): RepeatDaysAnswer => {
    const { taskID, quorlID } = openTask(request, request.body, findAnyOccurrence)
    const timezone = timezoneOfQuorl(db, quorlID)
    const occurrences = db.all<Pick<OccurrenceRow, 'dayID' | 'planned' | 'deadline' | 'state'>>(
      `SELECT dayID, planned, deadline, state FROM taskDays WHERE taskID = ? AND (dayID OR deadline)
       ORDER BY iif(deadline, deadline, planned * 86400)`,
      taskID,
    )
    // Return the current date of each occurrence. The one in its ID is the original date, and the occurrence may have
    // been moved.
    const repeats = occurrences.map(({ dayID, planned, deadline, state }) => ({
      d: formatSlashed(deadline ? localTime(deadline, timezone).day : planned),
      startDayID: dayID,
      statusType: state,
      initialState: state,
    }))
    return { success: true, repeats }
  })
  app.post(
    '/tasks2/deleteRepeats',
    {
      schema: {
        body: objectSchema<DeleteRepeatsRequest>({
          taskID: idSchema,
          dayIDs: { type: 'array', items: idSchema, maxItems: 10_000 },
        }),
      },
    },
    async (request): Promise<Answer> => {
      const { taskID, dayIDs } = request.body
      const { taskID: ID, quorlID } = openTask(request, { taskID }, findAnyOccurrence)
      const requestedDayIDs = dayIDs.map(Number)
      // Check the right for every occurrence, since each may have another creator. Skip those that are already deleted.
      for await (const batch of inBatches(requestedDayIDs, 20)) {
        const existing = batch.filter(dayID => findOccurrence(db, ID, dayID)?.dayID === dayID)
        for (const dayID of existing) requireTaskRight('manage', request, { taskID, dayID })
      }
      // Only the next occurrences of a series are stored. A user who deletes all of them wants the series to end.
      // Ignore today's occurrence and those in progress here, since "Select all" doesn't include them.
      const timezone = timezoneOfQuorl(db, quorlID)
      const tomorrow = localTime(unixNow(), timezone).day + 1
      const upcoming = db.all<Pick<OccurrenceRow, 'dayID'>>(
        `SELECT dayID FROM taskDays WHERE taskID = ? AND isDone = 0 AND state != 'inProcess' AND deadline >= ?
         ORDER BY planned`,
        ID,
        toUnixTime({ day: tomorrow, seconds: 0 }, timezone),
      )
      if (upcoming.length > 1 && upcoming.every(({ dayID }) => requestedDayIDs.includes(dayID))) {
        taskSeries.endBefore(db, findOccurrence(db, ID, upcoming[0]!.dayID)!)
      }
      const notified = new Set<number>()
      for await (const batch of inBatches(requestedDayIDs, 20)) {
        db.transaction(() => {
          const occurrences = batch
            .flatMap(dayID => findOccurrence(db, ID, dayID) ?? [])
            .filter(occurrence => batch.includes(occurrence.dayID))
          notifyOfDeletion(db, occurrences, sessionOf(request).userID, { notified })
          taskSeries.removeDays(db, ID, batch)
        })
      }
      return { success: true }
    },
  )
}
