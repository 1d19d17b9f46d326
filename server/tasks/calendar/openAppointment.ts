import type { FastifyRequest } from 'fastify'
import { sessionOf, type Asker } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { openDay, type DayAddress } from '../openTask.ts'
import { mayRead, rightsOn, type AppointmentRights } from './rights.ts'
import { findDay, type AppointmentDay } from './rows.ts'

/** One day of an appointment, if this person may read it from where she is. */
export const openAppointment = (asker: Asker, { taskID, dayID }: DayAddress, find = findDay): AppointmentDay =>
  openDay(asker, find(asker.server.db, Number(taskID), Number(dayID ?? 0)), mayRead)

/** The appointment, if this person may do this with it. */
export function openAppointmentFor(right: keyof AppointmentRights, request: FastifyRequest, address: DayAddress) {
  const day = openAppointment(request, address)
  if (rightsOn(request.server.db, day, sessionOf(request).userID)[right]) return day
  throw new Refusal(403, 'You are not allowed to do this.')
}
