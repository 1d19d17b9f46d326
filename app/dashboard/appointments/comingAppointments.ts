import { shortDay } from '@/core/time/dayTexts.ts'
import { localDay } from '@/core/time/dates.ts'
import { daysHere, isOver, startOf } from '@/tasks/calendar/appointmentDays.ts'
import { hoursOn } from '@/tasks/calendar/appointmentTexts.ts'
import type { AppointmentRow } from '@api/tasks/calendar.ts'
import type { Id } from '@api/common.ts'

type Timed = Pick<AppointmentRow, 'calendarID' | 'isAllDay' | 'startTime' | 'endTime'>

const ahead = 86_400_000

/** What is on now or begins within 24 hours, in these calendars; without any, in all of them. */
export function comingAppointments<Appointment extends Timed>(
  appointments: Appointment[],
  calendars: Id[],
  now: number,
): Appointment[] {
  const chosen = new Set(calendars.map(String))
  return appointments.filter(
    one =>
      (!chosen.size || chosen.has(String(one.calendarID))) &&
      !isOver(one, new Date(now)) &&
      startOf(one).getTime() < now + ahead,
  )
}

/** When it begins or goes on, and until when; of what isn't on today rather the day. */
export function comingHours(one: Timed, now: number): [string, string?] {
  const today = localDay(new Date(now))
  const { first } = daysHere(one)
  return first > today ? [hoursOn(one, first)[0], shortDay(first, today)] : hoursOn(one, today)
}
