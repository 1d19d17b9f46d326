import type {
  AppointmentDetailAnswer,
  AppointmentsAnswer,
  AppointmentsRequest,
  ParticipationRequest,
} from '../../../api/tasks/calendar.ts'
import type { Answer } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { visibleQuorls } from '../../core/org/directory.ts'
import { sessionOf } from '../../core/org/access.ts'
import { readTime } from '../../core/requests/readTime.ts'
import { idSchema, optionalIdSchema, objectSchema, timeSchema } from '../../core/requests/schemas.ts'
import { editingOf } from '../../entries/editing/editLocks.ts'
import { recordChange } from '../../entries/editing/edits.ts'
import { markEntryRead, setMuted } from '../../entries/readers.ts'
import { occurrenceKeySchema, deleteBody, type OccurrenceKey } from '../openTask.ts'
import { answerInvitation } from './invitations.ts'
import { appointmentsIn, periodOf } from './month.ts'
import { openAppointment, requireAppointmentRight } from './openAppointment.ts'
import { calendarEvent, updatesOf } from './record.ts'
import { findAnyOccurrence, laterOccurrences, appointmentRef } from './rows.ts'
import { appointmentSeries } from './series.ts'
import { notifyOfDeletion } from './notify.ts'

/** Routes for existing appointments: month, details, answers, deleting and muting. */
export function singleAppointmentRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/calendar2.json',
    { schema: { body: objectSchema<AppointmentsRequest>({ start: timeSchema, end: timeSchema }) } },
    (request): AppointmentsAnswer => {
      const session = sessionOf(request)
      const { open } = visibleQuorls(db, session)
      return { success: true, events: appointmentsIn(db, session.userID, open, periodOf(request.body)) }
    },
  )

  const detail = (request: FastifyRequest, key: OccurrenceKey, isReading: boolean): AppointmentDetailAnswer => {
    const occurrence = openAppointment(request, key, findAnyOccurrence)
    const { userID } = sessionOf(request)
    const previousReadTime = isReading && markEntryRead(db, appointmentRef(occurrence), userID, readTime(request))
    const event = { ...calendarEvent(db, userID, occurrence), ...(previousReadTime && { previousReadTime }) }
    return {
      success: true,
      event,
      updateHistory: updatesOf(db, occurrence.taskID),
      ...editingOf(db, appointmentRef(occurrence), userID),
    }
  }
  app.post(
    '/calendar2/detail',
    {
      schema: {
        body: objectSchema<OccurrenceKey & { background?: boolean }>(
          { taskID: idSchema },
          { dayID: optionalIdSchema, background: { type: 'boolean' } },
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

  const action = objectSchema<ParticipationRequest>(
    { taskID: idSchema, action: { enum: ['accept', 'maybe', 'deny', 'remind'] } },
    { dayID: optionalIdSchema, userID: optionalIdSchema },
  )
  app.post('/calendar2/doAction', { schema: { body: action } }, (request): Answer => {
    const { action, userID: invitedID } = request.body
    const { userID } = sessionOf(request)
    const occurrence = openAppointment(request, request.body)
    db.transaction(() => answerInvitation(db, occurrence, userID, action, Number(invitedID) || userID))
    return { success: true }
  })

  app.post('/calendar2/delete', { schema: { body: deleteBody } }, (request): Answer => {
    const { editMode, ...place } = request.body.editOptions
    const occurrence = requireAppointmentRight('manage', request, place)
    db.transaction(() => {
      // The earlier occurrences change, too: their rule now ends before this one.
      if (editMode === 'future') recordChange(request, appointmentRef(occurrence))
      appointmentSeries.remove(db, occurrence, editMode, dayIDs =>
        notifyOfDeletion(db, occurrence, dayIDs, sessionOf(request).userID, editMode),
      )
    })
    return { success: true }
  })

  for (const [path, value] of [
    ['ignore', true],
    ['unignore', false],
  ] as const) {
    app.post(`/calendar2/${path}`, { schema: { body: occurrenceKeySchema } }, (request): Answer => {
      const occurrence = openAppointment(request, request.body)
      setMuted(
        db,
        [occurrence, ...laterOccurrences(db, occurrence)].map(appointmentRef),
        sessionOf(request).userID,
        value,
      )
      return { success: true }
    })
  }
}
