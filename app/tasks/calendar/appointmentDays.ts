import { range } from '@/core/text.ts'
import { dateToDay, dayToDate } from '@/core/time/dates.ts'
import { daysOfAppointment, type AppointmentRow } from '@api/tasks/calendar.ts'
import type { Day } from '@api/time/days.ts'

type AppointmentPeriod = Pick<AppointmentRow, 'isAllDay' | 'startTime' | 'endTime'>

const localDayOf = (time: number): Day => dateToDay(new Date(time * 1000))

/** Returns the days of an appointment in the device's time zone. */
export const localDays = (appointment: AppointmentPeriod) => daysOfAppointment(appointment, localDayOf)

/** Returns midnight of the first day for an all-day appointment, otherwise the start. */
export const startOf = (appointment: AppointmentPeriod): Date =>
  appointment.isAllDay ? dayToDate(localDays(appointment).first) : new Date(appointment.startTime * 1000)

export const isOver = (appointment: AppointmentPeriod, now = new Date()) =>
  appointment.isAllDay ? localDays(appointment).last < dateToDay(now) : appointment.endTime * 1000 <= now.getTime()

/** Sorts all-day appointments first, then by start. */
const byStart = (a: AppointmentPeriod, b: AppointmentPeriod) =>
  Number(b.isAllDay) - Number(a.isAllDay) || a.startTime - b.startTime

/** Sorts upcoming appointments first, then past ones, the latest first. */
export function sortUpcomingFirst<Appointment extends AppointmentPeriod>(
  appointments: Appointment[],
  now = new Date(),
): Appointment[] {
  const sorted = [...appointments].sort((a, b) => startOf(a).getTime() - startOf(b).getTime())
  const past = sorted.filter(appointment => isOver(appointment, now))
  return [...sorted.filter(appointment => !past.includes(appointment)), ...past.reverse()]
}

/** Groups appointments by day. Those of several days are listed on each of them. */
export function groupByDay<Appointment extends AppointmentPeriod>(
  appointments: Appointment[],
  first: Day,
  last: Day,
  dayAt = localDayOf,
): Map<Day, Appointment[]> {
  const placed = new Map(range(first, last).map((day): [Day, Appointment[]] => [day, []]))
  for (const appointment of [...appointments].sort(byStart)) {
    const ownDays = daysOfAppointment(appointment, dayAt)
    for (let day = Math.max(first, ownDays.first); day <= Math.min(last, ownDays.last); day++)
      placed.get(day)!.push(appointment)
  }
  return placed
}
