import { shortDay } from '@/core/time/dayTexts.ts'
import { dateToDay } from '@/core/time/dates.ts'
import { localDays, isOver, startOf } from '@/tasks/calendar/appointmentDays.ts'
import { hoursOn } from '@/tasks/calendar/appointmentTexts.ts'
import type { AppointmentRow } from '@api/tasks/calendar.ts'
import type { Id } from '@api/common.ts'

type Timed = Pick<AppointmentRow, 'calendarID' | 'isAllDay' | 'startTime' | 'endTime'>

const lookAheadMs = 86_400_000

/** Returns the appointments that are in progress or start within 24 hours. An empty `calendars` means all of them. */
export function upcomingAppointments<Appointment extends Timed>(
  appointments: Appointment[],
  calendars: Id[],
  now: number,
): Appointment[] {
  const calendarIDs = new Set(calendars.map(String))
  return appointments.filter(appointment => {
    const isSelected = !calendarIDs.size || calendarIDs.has(String(appointment.calendarID))
    if (!isSelected || isOver(appointment, new Date(now))) return false
    return startOf(appointment).getTime() < now + lookAheadMs
  })
}

/**
 * Returns the texts for the start and end of an appointment today. If it starts tomorrow or later: its start and the
 * day.
 */
export function timeTexts(appointment: Timed, now: number): [string, string?] {
  const today = dateToDay(new Date(now))
  const { first } = localDays(appointment)
  if (first <= today) return hoursOn(appointment, today)
  const [start] = hoursOn(appointment, first)
  return [start, shortDay(first, today)]
}
