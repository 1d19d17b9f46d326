import type { FastifyRequest } from 'fastify'
import { sessionOf, type RequestContext } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { requireReadAccess, type OccurrenceKey } from '../openTask.ts'
import { mayRead, rightsOn, type AppointmentRights } from './rights.ts'
import { findAppointmentOccurrence, type AppointmentOccurrence } from './rows.ts'

/** Returns the occurrence of an appointment, or throws if it doesn't exist or the user has no access to it. */
export const openAppointment = (
  request: RequestContext,
  { taskID, dayID }: OccurrenceKey,
  find = findAppointmentOccurrence,
): AppointmentOccurrence =>
  requireReadAccess(request, find(request.server.db, Number(taskID), Number(dayID ?? 0)), mayRead)

/** Returns the appointment, or throws if the user lacks this right. */
export function requireAppointmentRight(
  right: keyof AppointmentRights,
  request: FastifyRequest,
  address: OccurrenceKey,
) {
  const occurrence = openAppointment(request, address)
  if (rightsOn(request.server.db, occurrence, sessionOf(request).userID)[right]) return occurrence
  throw new HttpError(403, 'You don’t have permission to do this.')
}
