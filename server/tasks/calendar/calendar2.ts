import type {
  AppointmentDetailAnswer,
  AppointmentsAnswer,
  AppointmentsRequest,
  ParticipationRequest,
} from '../../../api/tasks/calendar.ts'
import type { Answer } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { visibleQuorls } from '../../core/house/directory.ts'
import { sessionOf } from '../../core/house/access.ts'
import { readTime } from '../../core/requests/readTime.ts'
import { id, idOrNothing, record, time } from '../../core/requests/schemas.ts'
import { editingOf } from '../../entries/editing/editLocks.ts'
import { noteChange } from '../../entries/editing/edits.ts'
import { readEntry, setIgnorer } from '../../entries/readers.ts'
import { occurrenceKeySchema, deleteBody, type OccurrenceKey } from '../openTask.ts'
import { answerInvitation } from './answering.ts'
import { appointmentsIn, periodOf } from './month.ts'
import { openAppointment, openAppointmentFor } from './openAppointment.ts'
import { calendarEvent, updatesOf } from './record.ts'
import { findAnyOccurrence, laterOccurrences, placeOfDay } from './rows.ts'
import { appointmentSeries } from './series.ts'
import { notifyOfDeletion } from './tell.ts'

/** Routes for existing appointments: month, details, answers, deleting and muting. */
export function calendar2(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/calendar2.json',
    { schema: { body: record<AppointmentsRequest>({ start: time, end: time }) } },
    (request): AppointmentsAnswer => {
      const session = sessionOf(request)
      const { open } = visibleQuorls(db, session)
      return { success: true, events: appointmentsIn(db, session.userID, open, periodOf(request.body)) }
    },
  )

  const detail = (request: FastifyRequest, key: OccurrenceKey, isReading: boolean): AppointmentDetailAnswer => {
    const day = openAppointment(request, key, findAnyOccurrence)
    const { userID } = sessionOf(request)
    const previousReadTime = isReading && readEntry(db, placeOfDay(day), userID, readTime(request))
    const event = { ...calendarEvent(db, userID, day), ...(previousReadTime && { previousReadTime }) }
    return { success: true, event, updateHistory: updatesOf(db, day.taskID), ...editingOf(db, placeOfDay(day), userID) }
  }
  app.post(
    '/calendar2/detail',
    {
      schema: {
        body: record<OccurrenceKey & { background?: boolean }>(
          { taskID: id },
          { dayID: idOrNothing, background: { type: 'boolean' } },
        ),
      },
    },
    request => detail(request, request.body, !request.body.background),
  )
  app.get<{ Querystring: { taskID: string; dayID?: string } }>(
    '/calendar2/detail',
    { schema: { querystring: occurrenceKeySchema } },
    request => detail(request, request.query, false),
  )

  const action = record<ParticipationRequest>(
    { taskID: id, action: { enum: ['accept', 'maybe', 'deny', 'remind'] } },
    { dayID: idOrNothing, userID: idOrNothing },
  )
  app.post('/calendar2/doAction', { schema: { body: action } }, (request): Answer => {
    const { action, userID: invitedID } = request.body
    const { userID } = sessionOf(request)
    const day = openAppointment(request, request.body)
    db.transaction(() => answerInvitation(db, day, userID, action, Number(invitedID) || userID))
    return { success: true }
  })

  app.post('/calendar2/delete', { schema: { body: deleteBody } }, (request): Answer => {
    const { editMode, ...place } = request.body.editOptions
    const day = openAppointmentFor('manage', request, place)
    db.transaction(() => {
      // The earlier occurrences change, too: their rule now ends before this one.
      if (editMode === 'future') noteChange(request, placeOfDay(day))
      appointmentSeries.remove(db, day, editMode, dayIDs =>
        notifyOfDeletion(db, day, dayIDs, sessionOf(request).userID, editMode),
      )
    })
    return { success: true }
  })

  for (const [path, value] of [
    ['ignore', true],
    ['unignore', false],
  ] as const) {
    app.post(`/calendar2/${path}`, { schema: { body: occurrenceKeySchema } }, (request): Answer => {
      const day = openAppointment(request, request.body)
      setIgnorer(db, [day, ...laterOccurrences(db, day)].map(placeOfDay), sessionOf(request).userID, value)
      return { success: true }
    })
  }
}
