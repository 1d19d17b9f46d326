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
import { removeOccurrence } from '../series/removeOccurrences.ts'
import { answerInvitation } from './invitations.ts'
import { appointmentsIn, periodOf } from './month.ts'
import { openAppointment, requireAppointmentRight } from './openAppointment.ts'
import { calendarEvent, updatesOf } from './record.ts'
import { findAnyOccurrence, laterOccurrences, appointmentRef } from './rows.ts'
import { appointmentSeriesKind } from './series.ts'
import { notifyOfDeletion } from './notify.ts'

const participationBody = objectSchema<ParticipationRequest>(
  { taskID: idSchema, action: { enum: ['accept', 'maybe', 'deny', 'remind'] } },
  { dayID: optionalIdSchema, userID: optionalIdSchema },
)

/** Routes for existing appointments: month, details, answers, deleting and muting. */
export function singleAppointmentRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/calendar2.json',
    { schema: { body: objectSchema<AppointmentsRequest>({ start: timeSchema, end: timeSchema }) } },
    (request): AppointmentsAnswer => {
      const session = sessionOf(request)
      const { accessibleIDs } = visibleQuorls(db, session)
      return { success: true, events: appointmentsIn(db, session.userID, accessibleIDs, periodOf(request.body)) }
    },
  )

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
    request => appointmentDetail(request, request.body, { isReading: !request.body.background }),
  )
  app.get<{ Querystring: { taskID: string; dayID?: string } }>(
    '/calendar2/detail',
    { schema: { querystring: occurrenceKeySchema } },
    request => appointmentDetail(request, request.query, { isReading: false }),
  )

  app.post('/calendar2/doAction', { schema: { body: participationBody } }, (request): Answer => {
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
      removeOccurrence(db, appointmentSeriesKind, occurrence, editMode, dayIDs =>
        notifyOfDeletion(db, occurrence, dayIDs, sessionOf(request).userID, editMode),
      )
    })
    return { success: true }
  })

  app.post('/calendar2/ignore', { schema: { body: occurrenceKeySchema } }, request => muteSeries(request, true))
  app.post('/calendar2/unignore', { schema: { body: occurrenceKeySchema } }, request => muteSeries(request, false))
}

/** Returns an appointment with everything that its detail page shows. `isReading` marks it as read. */
function appointmentDetail(
  request: FastifyRequest,
  key: OccurrenceKey,
  { isReading }: { isReading: boolean },
): AppointmentDetailAnswer {
  const { db } = request.server
  const occurrence = openAppointment(request, key, findAnyOccurrence)
  const entryRef = appointmentRef(occurrence)
  const { userID } = sessionOf(request)
  const previousReadTime = isReading && markEntryRead(db, entryRef, userID, readTime(request))
  return {
    success: true,
    event: { ...calendarEvent(db, userID, occurrence), previousReadTime: previousReadTime || undefined },
    updateHistory: updatesOf(db, occurrence.taskID),
    ...editingOf(db, entryRef, userID),
  }
}

/** Mutes an appointment and all later ones of its series, or notifies the user of them again. */
function muteSeries(request: FastifyRequest<{ Body: OccurrenceKey }>, isMuted: boolean): Answer {
  const { db } = request.server
  const occurrence = openAppointment(request, request.body)
  const occurrences = [occurrence, ...laterOccurrences(db, occurrence)]
  setMuted(db, occurrences.map(appointmentRef), sessionOf(request).userID, isMuted)
  return { success: true }
}
