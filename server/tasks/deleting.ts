import type { Answer } from '../../api/common.ts'
import type { DeleteRepeatsRequest, RepeatDaysAnswer } from '../../api/tasks/taskEditing.ts'
import type { FastifyInstance } from 'fastify'
import { inPieces } from '../core/aside/aside.ts'
import { timezoneOfQuorl } from '../core/house/people.ts'
import { sessionOf } from '../core/house/access.ts'
import { id, record } from '../core/requests/schemas.ts'
import { localTime, momentOf, writeDay, type Day } from '../core/time/localTime.ts'
import { unixNow } from '../core/time/time.ts'
import { noteChange } from '../entries/editing/edits.ts'
import { taskSeries } from './changing/series.ts'
import { tellOfDeletion } from './changing/tell.ts'
import { address, deletion, openTask, openTaskFor } from './openTask.ts'
import { findAnyDay, findDay, laterDays, placeOfDay, type DayRow } from './rows.ts'

const slashed = (day: Day): string => writeDay(day).replaceAll('-', '/')

/** Deleting entries, and single days of those that repeat. */
export function deletingTasks(app: FastifyInstance) {
  const { db } = app

  app.post('/tasks2/delete', { schema: { body: deletion } }, (request): Answer => {
    const { editMode, ...place } = request.body.editOptions
    const day = openTaskFor('manage', request, place)
    db.transaction(() => {
      // The rule of the earlier days ends with it.
      if (editMode === 'future') noteChange(request, placeOfDay(day))
      taskSeries.remove(db, day, editMode, dayIDs => {
        const days = dayIDs.map(dayID => findDay(db, day.taskID, dayID)!)
        // What somebody has begun stays: then it isn't said that all later ones are off.
        const staysOn = (one: DayRow) =>
          one.deadline > day.deadline && one.state !== 'done' && !dayIDs.includes(one.dayID)
        const mode = laterDays(db, day).some(staysOn) ? 'onlyMe' : editMode
        tellOfDeletion(db, days, sessionOf(request).userID, { mode })
      })
    })
    return { success: true }
  })

  app.post('/tasks2/getRepeats', { schema: { body: address } }, (request): RepeatDaysAnswer => {
    const { taskID, quorlID } = openTask(request, request.body, findAnyDay)
    const timezone = timezoneOfQuorl(db, quorlID)
    const days = db.all<Pick<DayRow, 'dayID' | 'planned' | 'deadline' | 'state'>>(
      `SELECT dayID, planned, deadline, state FROM taskDays WHERE taskID = ? AND (dayID OR deadline)
       ORDER BY iif(deadline, deadline, planned * 86400)`,
      taskID,
    )
    // Its id tells where a day was planned once; people know it by where it is now.
    const repeats = days.map(({ dayID, planned, deadline, state }) => ({
      d: slashed(deadline ? localTime(deadline, timezone).day : planned),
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
        body: record<DeleteRepeatsRequest>({ taskID: id, dayIDs: { type: 'array', items: id, maxItems: 10_000 } }),
      },
    },
    async (request): Promise<Answer> => {
      const { taskID, dayIDs } = request.body
      const { taskID: ID, quorlID } = openTask(request, { taskID }, findAnyDay)
      const wanted = dayIDs.map(Number)
      // Each day may have another creator. Those that are gone are as they should be.
      for await (const piece of inPieces(wanted, 20)) {
        const there = piece.filter(dayID => findDay(db, ID, dayID)?.dayID === dayID)
        for (const dayID of there) openTaskFor('manage', request, { taskID, dayID })
      }
      // A series has its next days only: whoever chooses them all means that it ends. "Select all" leaves today's, and what
      // is in progress.
      const timezone = timezoneOfQuorl(db, quorlID)
      const tomorrow = localTime(unixNow(), timezone).day + 1
      const toCome = db.all<Pick<DayRow, 'dayID'>>(
        `SELECT dayID FROM taskDays WHERE taskID = ? AND isDone = 0 AND state != 'inProcess' AND deadline >= ?
         ORDER BY planned`,
        ID,
        momentOf({ day: tomorrow, seconds: 0 }, timezone),
      )
      if (toCome.length > 1 && toCome.every(({ dayID }) => wanted.includes(dayID))) {
        taskSeries.endBefore(db, findDay(db, ID, toCome[0]!.dayID)!)
      }
      const told = new Set<number>()
      for await (const piece of inPieces(wanted, 20)) {
        db.transaction(() => {
          const days = piece.flatMap(dayID => findDay(db, ID, dayID) ?? []).filter(day => piece.includes(day.dayID))
          tellOfDeletion(db, days, sessionOf(request).userID, { told })
          taskSeries.removeDays(db, ID, piece)
        })
      }
      return { success: true }
    },
  )
}
