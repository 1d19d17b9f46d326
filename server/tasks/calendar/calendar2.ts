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
import { address, deletion, type DayAddress } from '../openTask.ts'
import { answer } from './answering.ts'
import { appointmentsIn, periodOf } from './month.ts'
import { openAppointment, openAppointmentFor } from './openAppointment.ts'
import { calendarEvent, updatesOf } from './record.ts'
import { findAnyDay, laterDays, placeOfDay } from './rows.ts'
import { appointmentSeries } from './series.ts'
import { tellOfDeletion } from './tell.ts'

/** What people do with appointments that are there. */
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

  const detail = (request: FastifyRequest, asked: DayAddress, isReading: boolean): AppointmentDetailAnswer => {
    const day = openAppointment(request, asked, findAnyDay)
    const { userID } = sessionOf(request)
    const previousReadTime = isReading && readEntry(db, placeOfDay(day), userID, readTime(request))
    const event = { ...calendarEvent(db, userID, day), ...(previousReadTime && { previousReadTime }) }
    return { success: true, event, updateHistory: updatesOf(db, day.taskID), ...editingOf(db, placeOfDay(day), userID) }
  }
  app.post(
    '/calendar2/detail',
    {
      schema: {
        body: record<DayAddress & { background?: boolean }>(
          { taskID: id },
          { dayID: idOrNothing, background: { type: 'boolean' } },
        ),
      },
    },
    request => detail(request, request.body, !request.body.background),
  )
  app.get<{ Querystring: { taskID: string; dayID?: string } }>(
    '/calendar2/detail',
    { schema: { querystring: address } },
    request => detail(request, request.query, false),
  )

  const action = record<ParticipationRequest>(
    { taskID: id, action: { enum: ['accept', 'maybe', 'deny', 'remind'] } },
    { dayID: idOrNothing, userID: idOrNothing },
  )
  app.post('/calendar2/doAction', { schema: { body: action } }, (request): Answer => {
    const { action, userID: who } = request.body
    const { userID } = sessionOf(request)
    const day = openAppointment(request, request.body)
    db.transaction(() => answer(db, day, userID, action, Number(who) || userID))
    return { success: true }
  })

  app.post('/calendar2/delete', { schema: { body: deletion } }, (request): Answer => {
    const { editMode, ...place } = request.body.editOptions
    const day = openAppointmentFor('manage', request, place)
    db.transaction(() => {
      // The rule of the earlier days ends with it.
      if (editMode === 'future') noteChange(request, placeOfDay(day))
      appointmentSeries.remove(db, day, editMode, dayIDs =>
        tellOfDeletion(db, day, dayIDs, sessionOf(request).userID, editMode),
      )
    })
    return { success: true }
  })

  for (const [path, value] of [
    ['ignore', true],
    ['unignore', false],
  ] as const) {
    app.post(`/calendar2/${path}`, { schema: { body: address } }, (request): Answer => {
      const day = openAppointment(request, request.body)
      setIgnorer(db, [day, ...laterDays(db, day)].map(placeOfDay), sessionOf(request).userID, value)
      return { success: true }
    })
  }
}
