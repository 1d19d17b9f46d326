import type { Answer, Id, RecipientsJson } from '../../api/common.ts'
import type {
  IncludeInAnalyticsRequest,
  OnlyHersAnswer,
  ParkingRequest,
  StatusActionAnswer,
  StatusActionRequest,
  TaskDetailAnswer,
  TaskDetailRequest,
  TaskEvent,
} from '../../api/tasks/tasks.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { adminsOf, isAdmin } from '../core/org/rights.ts'
import { requireQuorl, sessionOf } from '../core/org/access.ts'
import { readTime } from '../core/requests/readTime.ts'
import { HttpError } from '../core/httpError.ts'
import {
  idSchema,
  optionalIdSchema,
  objectSchema,
  stringSchema,
  nullableStringSchema,
  timeSchema,
} from '../core/requests/schemas.ts'
import { tapTime } from '../core/requests/tapTime.ts'
import { editingOf } from '../entries/editing/editLocks.ts'
import { recordChange } from '../entries/editing/edits.ts'
import type { EntryRef } from '../entries/entry.ts'
import { markEntryRead, setMuted, setReaderFlag } from '../entries/readers.ts'
import { openAppointment } from './calendar/openAppointment.ts'
import { isAppointment, laterOccurrences as laterAppointments, appointmentRef } from './calendar/rows.ts'
import { applyStatusAction } from './changing/statusActions.ts'
import { remindAll } from './changing/notifications/reminders.ts'
import { park } from './changing/parking.ts'
import { tasksWithoutOtherRecipient } from './people.ts'
import { occurrenceKeySchema, openTask, requireTaskRight, type OccurrenceKey } from './openTask.ts'
import { taskDetail, updatesOf } from './reading/detail.ts'
import { taskEvents } from './reading/record.ts'
import { findAnyOccurrence, findOccurrence, laterOccurrences, taskRef, type OccurrenceRow } from './rows.ts'
import { mayRead } from './rights.ts'

/** Returns an occurrence of a task or appointment, and all later ones of its series. */
function requireWithLater(request: FastifyRequest, address: OccurrenceKey): EntryRef[] {
  const { db } = request.server
  if (isAppointment(db, Number(address.taskID))) {
    const occurrence = openAppointment(request, address)
    return [occurrence, ...laterAppointments(db, occurrence)].map(appointmentRef)
  }
  const occurrence = openTask(request, address)
  return [occurrence, ...laterOccurrences(db, occurrence)].map(taskRef)
}

/** Returns a task as the API sends it, in its current state. */
function currentEvent(request: FastifyRequest, { taskID, dayID }: OccurrenceRow): TaskEvent {
  const { db } = request.server
  const occurrence = findOccurrence(db, taskID, dayID)!
  return taskEvents(db, sessionOf(request).userID, [occurrence])[0]!
}

/** Returns a task with everything that its detail page shows, and marks it as read unless it loads in the background. */
function detailAnswer(request: FastifyRequest, key: TaskDetailRequest): TaskDetailAnswer {
  const { db } = request.server
  const occurrence = openTask(request, key, findAnyOccurrence)
  const entryRef = taskRef(occurrence)
  const { userID } = sessionOf(request)
  const previousReadTime = !key.background && markEntryRead(db, entryRef, userID, readTime(request))
  return {
    success: true,
    event: { ...taskDetail(db, userID, occurrence), previousReadTime: previousReadTime || undefined },
    updateHistory: updatesOf(db, occurrence),
    ...editingOf(db, entryRef, userID),
  }
}

const actionBody = objectSchema<StatusActionRequest>(
  { action: stringSchema(50, 1), taskID: idSchema },
  {
    dayID: optionalIdSchema,
    userID: { anyOf: [idSchema, { const: 'global' }] },
    result: nullableStringSchema(1_000_000),
    ticket: nullableStringSchema(200),
    additionalFields: {
      type: 'array',
      items: objectSchema({ name: stringSchema(200) }),
      maxItems: 100,
      nullable: true,
    },
    createTime: timeSchema,
  },
)

/** Routes for existing tasks of all kinds: details, status actions, parking, observing and muting. */
export function singleTaskRoutes(app: FastifyInstance) {
  const { db } = app
  /** Counts the tasks that would have no recipient left if this user were removed. */
  app.post(
    '/tasks2/countOnlyHers',
    { schema: { body: objectSchema<{ userID: Id; quorlID: Id }>({ userID: idSchema, quorlID: idSchema }) } },
    (request): OnlyHersAnswer => {
      const quorlID = requireQuorl(request, request.body.quorlID)
      const { userID } = sessionOf(request)
      if (!isAdmin(db, userID, quorlID)) throw new HttpError(403, 'You don’t have permission to do this.')
      const openTasks = tasksWithoutOtherRecipient(db, Number(request.body.userID), quorlID)
      const readable = openTasks.slice(0, 10).filter(occurrence => mayRead(db, occurrence, userID))
      return { success: true, count: openTasks.length, titles: readable.map(({ title }) => title) }
    },
  )

  app.post(
    '/tasks2/detail',
    {
      schema: {
        body: objectSchema<TaskDetailRequest>(
          { taskID: idSchema },
          { dayID: optionalIdSchema, background: { type: 'boolean' } },
        ),
      },
    },
    request => detailAnswer(request, request.body),
  )
  app.get<{ Querystring: { taskID: string; dayID?: string } }>(
    '/tasks2/detail',
    { schema: { querystring: occurrenceKeySchema } },
    request => detailAnswer(request, { ...request.query, background: true }),
  )

  app.post(
    '/tasks2/alwaysAllowedToRead',
    {
      schema: { body: objectSchema<{ quorlID: Id; type?: string }>({ quorlID: idSchema }, { type: stringSchema(60) }) },
    },
    (request): Answer & { notPublicRead: RecipientsJson } => {
      const admins = adminsOf(db, requireQuorl(request, request.body.quorlID))
      return { success: true, notPublicRead: { user: admins, group: [] } }
    },
  )

  app.post('/tasks2/doAction', { schema: { body: actionBody } }, (request): StatusActionAnswer => {
    const occurrence = openTask(request, request.body)
    db.transaction(() => applyStatusAction(db, occurrence, sessionOf(request).userID, request.body, tapTime(request)))
    return { success: true, event: currentEvent(request, occurrence) }
  })
  app.post('/tasks2/remindAll', { schema: { body: occurrenceKeySchema } }, (request): StatusActionAnswer => {
    const occurrence = openTask(request, request.body)
    db.transaction(() => remindAll(db, occurrence, sessionOf(request).userID))
    return { success: true, event: currentEvent(request, occurrence) }
  })

  app.post(
    '/tasks2/setSecondaryState',
    {
      schema: {
        body: objectSchema<ParkingRequest>(
          { taskID: idSchema, state: stringSchema(100), reason: stringSchema(100_000) },
          { dayID: optionalIdSchema },
        ),
      },
    },
    (request): Answer => {
      const occurrence = requireTaskRight('park', request, request.body)
      park(db, occurrence, sessionOf(request).userID, request.body)
      return { success: true }
    },
  )

  app.post('/tasks2/observe', { schema: { body: occurrenceKeySchema } }, (request): Answer => {
    const [occurrence] = requireWithLater(request, request.body)
    setReaderFlag(db, occurrence!, sessionOf(request).userID, 'isObserver', true)
    return { success: true }
  })
  for (const path of ['ignore', 'unignore']) {
    app.post(`/tasks2/${path}`, { schema: { body: occurrenceKeySchema } }, (request): Answer => {
      setMuted(db, requireWithLater(request, request.body), sessionOf(request).userID, path === 'ignore')
      return { success: true }
    })
  }

  app.post(
    '/tasks2/includeInAnalytics',
    {
      schema: {
        body: objectSchema<IncludeInAnalyticsRequest>(
          { taskID: idSchema, includeInAnalytics: { type: 'boolean' } },
          { dayID: optionalIdSchema },
        ),
      },
    },
    (request): Answer => {
      const occurrence = requireTaskRight('edit', request, request.body)
      db.transaction(() => {
        recordChange(request, taskRef(occurrence))
        db.update('tasks', occurrence.taskID, { includeInAnalytics: request.body.includeInAnalytics ? 1 : 0 })
      })
      return { success: true }
    },
  )
}
