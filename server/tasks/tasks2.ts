import type { Answer, Id, RecipientsJson } from '../../api/common.ts'
import type { DeleteRepeatsRequest, RepeatDaysAnswer, TaskDeleteRequest } from '../../api/taskEditing.ts'
import type {
  IncludeInAnalyticsRequest,
  ParkingRequest,
  ParkingState,
  StatusActionAnswer,
  StatusActionRequest,
  TaskDetailAnswer,
  TaskDetailRequest,
} from '../../api/tasks.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { inPieces } from '../core/aside/aside.ts'
import { quorlOptions, timezoneOfQuorl } from '../core/house/people.ts'
import { adminsOf, isAdmin } from '../core/house/rights.ts'
import { requireQuorl, sessionOf } from '../core/requests/access.ts'
import { Refusal } from '../core/requests/refusal.ts'
import { id, idOrNothing, record, text, textOrNull } from '../core/requests/schemas.ts'
import { localTime, writeDay, type Day } from '../core/time/localTime.ts'
import { editingOf } from '../entries/editLocks.ts'
import { noteChange } from '../entries/edits.ts'
import { readEntry, setReader } from '../entries/readers.ts'
import { cleanHtml } from '../entries/richText.ts'
import { openAppointment } from './calendar/openAppointment.ts'
import { isAppointment, placeOfDay as placeOfAppointment } from './calendar/rows.ts'
import { addHistory, doAction, remindAll } from './changing/acting.ts'
import { taskSeries } from './changing/series.ts'
import { peopleToTell, tell } from './changing/tell.ts'
import { countOnlyHers } from './people.ts'
import { address, openTask, openTaskFor, type DayAddress } from './openTask.ts'
import { taskDetail, updatesOf } from './reading/detail.ts'
import { taskEvents } from './reading/record.ts'
import { findAnyDay, findDay, placeOfDay, type DayRow } from './reading/rows.ts'

/** Appointments are followed by the same requests. */
const openToFollow = (request: FastifyRequest, address: DayAddress) =>
  isAppointment(request.server.db, Number(address.taskID))
    ? placeOfAppointment(openAppointment(request, address))
    : placeOfDay(openTask(request, address))

const slashed = (day: Day): string => writeDay(day).replaceAll('-', '/')

/** What people do with entries that are there, whatever their kind. */
export function tasks2(app: FastifyInstance) {
  const { db } = app
  const shown = (request: FastifyRequest, day: DayRow) =>
    taskEvents(db, sessionOf(request).userID, [findDay(db, day.taskID, day.dayID)!])[0]!

  const detail = (request: FastifyRequest, asked: TaskDetailRequest): TaskDetailAnswer => {
    const day = openTask(request, asked, findAnyDay)
    const { userID } = sessionOf(request)
    const previousReadTime = asked.background ? false : readEntry(db, placeOfDay(day), userID)
    const event = { ...taskDetail(db, userID, day), ...(previousReadTime && { previousReadTime }) }
    return { success: true, event, updateHistory: updatesOf(db, day.taskID), ...editingOf(db, placeOfDay(day), userID) }
  }
  /** How much is left without anybody when this person leaves. */
  app.post<{ Body: { userID: Id; quorlID: Id } }>(
    '/tasks2/countOnlyHers',
    { schema: { body: record({ userID: id, quorlID: id }) } },
    (request): Answer & { count: number } => {
      const quorlID = requireQuorl(request, request.body.quorlID)
      if (!isAdmin(db, sessionOf(request).userID, quorlID)) throw new Refusal(403, 'You are not allowed to do this.')
      return { success: true, count: countOnlyHers(db, Number(request.body.userID), quorlID) }
    },
  )

  app.post<{ Body: TaskDetailRequest }>(
    '/tasks2/detail',
    { schema: { body: record({ taskID: id }, { dayID: idOrNothing, background: { type: 'boolean' } }) } },
    request => detail(request, request.body),
  )
  app.get<{ Querystring: { taskID: string; dayID?: string } }>(
    '/tasks2/detail',
    { schema: { querystring: address } },
    request => detail(request, { ...request.query, background: true }),
  )

  app.post<{ Body: { quorlID: Id } }>(
    '/tasks2/alwaysAllowedToRead',
    { schema: { body: record({ quorlID: id }, { type: text(60) }) } },
    (request): Answer & { notPublicRead: RecipientsJson } => {
      const admins = adminsOf(db, requireQuorl(request, request.body.quorlID))
      return { success: true, notPublicRead: { user: admins, group: [] } }
    },
  )

  const action = record(
    { action: text(50, 1), taskID: id },
    {
      dayID: idOrNothing,
      userID: { anyOf: [id, { const: 'global' }] },
      result: textOrNull(1_000_000),
      ticket: textOrNull(200),
      additionalFields: { type: 'array', items: record({ name: text(200) }), maxItems: 100, nullable: true },
    },
  )
  app.post<{ Body: StatusActionRequest }>(
    '/tasks2/doAction',
    { schema: { body: action } },
    (request): StatusActionAnswer => {
      const day = openTask(request, request.body)
      db.transaction(() => doAction(db, day, sessionOf(request).userID, request.body))
      return { success: true, event: shown(request, day) }
    },
  )
  app.post<{ Body: StatusActionRequest }>(
    '/tasks2/remindAll',
    { schema: { body: address } },
    (request): StatusActionAnswer => {
      const day = openTask(request, request.body)
      db.transaction(() => remindAll(db, day, sessionOf(request).userID))
      return { success: true, event: shown(request, day) }
    },
  )

  app.post<{ Body: ParkingRequest }>(
    '/tasks2/setSecondaryState',
    { schema: { body: record({ taskID: id, state: text(100), reason: text(100_000) }, { dayID: idOrNothing }) } },
    (request): Answer => {
      const day = openTaskFor('park', request, request.body)
      const { userID } = sessionOf(request)
      const { state, reason } = request.body
      const states = (quorlOptions(db, day.quorlID).repairParkingStates ?? {}) as Record<string, ParkingState>
      if (state && !Object.hasOwn(states, state)) throw new Refusal(400, 'This is no longer there.')
      if (state === day.secondaryState && cleanHtml(reason) === day.parkingReason) return { success: true }
      db.transaction(() => {
        db.run(
          'UPDATE taskDays SET secondaryState = ?, parkingReason = ? WHERE eventID = ?',
          state,
          state ? cleanHtml(reason) : '',
          day.eventID,
        )
        const step = state ? 'park' : 'unpark'
        // The reason is no result of the work: it stands with the entry as long as it holds.
        addHistory(db, day, { userID, action: step, target: 'global', state: day.state })
        const text = [states[state]?.label, cleanHtml(reason)].filter(Boolean).join(': ')
        tell(db, day, { action: step, userID, text }, peopleToTell(db, day, 'stateChange'))
      })
      return { success: true }
    },
  )

  const marks = { observe: ['isObserver', true], ignore: ['isIgnorer', true], unignore: ['isIgnorer', false] } as const
  for (const [path, [field, value]] of Object.entries(marks)) {
    app.post<{ Body: DayAddress }>(`/tasks2/${path}`, { schema: { body: address } }, (request): Answer => {
      setReader(db, openToFollow(request, request.body), sessionOf(request).userID, field, value)
      return { success: true }
    })
  }

  const editOptions = record({ taskID: id, editMode: { enum: ['onlyMe', 'future'] } }, { dayID: idOrNothing })
  app.post<{ Body: TaskDeleteRequest }>(
    '/tasks2/delete',
    { schema: { body: record({ editOptions }) } },
    (request): Answer => {
      const { editMode, ...place } = request.body.editOptions
      const day = openTaskFor('manage', request, place)
      db.transaction(() => {
        // The rule of the earlier days ends with it.
        if (editMode === 'future') noteChange(request, placeOfDay(day))
        taskSeries.remove(db, day, editMode)
      })
      return { success: true }
    },
  )

  app.post<{ Body: DayAddress }>('/tasks2/getRepeats', { schema: { body: address } }, (request): RepeatDaysAnswer => {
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
  app.post<{ Body: DeleteRepeatsRequest }>(
    '/tasks2/deleteRepeats',
    { schema: { body: record({ taskID: id, dayIDs: { type: 'array', items: id, maxItems: 10_000 } }) } },
    async (request): Promise<Answer> => {
      const { taskID, dayIDs } = request.body
      const { taskID: ID } = openTask(request, { taskID }, findAnyDay)
      const wanted = dayIDs.map(Number)
      // Each day may have another creator. Those that are gone are as they should be.
      for await (const piece of inPieces(wanted, 20)) {
        const there = piece.filter(dayID => findDay(db, ID, dayID)?.dayID === dayID)
        for (const dayID of there) openTaskFor('manage', request, { taskID, dayID })
      }
      for await (const piece of inPieces(wanted, 20)) db.transaction(() => taskSeries.removeDays(db, ID, piece))
      return { success: true }
    },
  )

  app.post<{ Body: IncludeInAnalyticsRequest }>(
    '/tasks2/includeInAnalytics',
    { schema: { body: record({ taskID: id, includeInAnalytics: { type: 'boolean' } }, { dayID: idOrNothing }) } },
    (request): Answer => {
      const day = openTaskFor('edit', request, request.body)
      db.transaction(() => {
        noteChange(request, placeOfDay(day))
        db.update('tasks', day.taskID, { includeInAnalytics: request.body.includeInAnalytics ? 1 : 0 })
      })
      return { success: true }
    },
  )
}
