import { range } from '@/core/text.ts'
import { localDay, onDay } from '@/core/time/dates.ts'
import { daysOfAppointment, type AppointmentRow } from '@api/tasks/calendar.ts'
import type { Day } from '@api/time/days.ts'

type Timed = Pick<AppointmentRow, 'isAllDay' | 'startTime' | 'endTime'>

const dayHere = (time: number): Day => localDay(new Date(time * 1000))

/** The days on which an appointment falls for whoever holds this device. */
export const daysHere = (one: Timed) => daysOfAppointment(one, dayHere)

/** Its first day for all days that it takes, otherwise its start. */
export const startOf = (one: Timed): Date =>
  one.isAllDay ? onDay(daysHere(one).first) : new Date(one.startTime * 1000)

export const isOver = (one: Timed, now = new Date()) =>
  one.isAllDay ? daysHere(one).last < localDay(now) : one.endTime * 1000 <= now.getTime()

/** Whole days before hours, then as they begin. */
const inOrder = (one: Timed, other: Timed) =>
  Number(other.isAllDay) - Number(one.isAllDay) || one.startTime - other.startTime

/** What comes next stands first; below it what is over, the latest first. */
export function comingFirst<Appointment extends Timed>(appointments: Appointment[], now = new Date()): Appointment[] {
  const sorted = [...appointments].sort((one, other) => startOf(one).getTime() - startOf(other).getTime())
  const over = sorted.filter(one => isOver(one, now))
  return [...sorted.filter(one => !over.includes(one)), ...over.reverse()]
}

/** What is on from the first to the last day, each day in its order. What lasts longer stands on each of its days. */
export function placeAppointments<Appointment extends Timed>(
  appointments: Appointment[],
  first: Day,
  last: Day,
  dayAt = dayHere,
): Map<Day, Appointment[]> {
  const placed = new Map(range(first, last).map((day): [Day, Appointment[]] => [day, []]))
  for (const one of [...appointments].sort(inOrder)) {
    const own = daysOfAppointment(one, dayAt)
    for (let day = Math.max(first, own.first); day <= Math.min(last, own.last); day++) placed.get(day)!.push(one)
  }
  return placed
}
