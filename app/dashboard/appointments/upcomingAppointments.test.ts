import { expect, it } from 'vitest'
import { upcomingAppointments, timeTexts } from './upcomingAppointments.ts'

// Thursday evening.
const now = new Date(2026, 11, 24, 20).getTime()
const at = (dayOfMonth: number, hour: number) => new Date(2026, 11, dayOfMonth, hour).getTime() / 1000
const timed = (startTime: number, endTime: number) => ({ calendarID: 7, startTime, endTime, isAllDay: false })
const allDay = (first: number, last = first) => ({
  calendarID: 7,
  startTime: Date.UTC(2026, 11, first) / 1000,
  endTime: Date.UTC(2026, 11, last + 1) / 1000 - 1,
  isAllDay: true,
})

it.each([
  ['an appointment that has ended', timed(at(24, 18), at(24, 20)), undefined],
  ['an appointment in progress', timed(at(24, 18), at(24, 21)), ['18:00', '21:00']],
  ['an appointment in progress since yesterday', timed(at(23, 18), at(24, 21)), ['until 21:00']],
  ['an appointment tomorrow', timed(at(25, 9), at(25, 10)), ['09:00', 'Tomorrow']],
  ['an appointment that starts in more than 24 hours', timed(at(25, 21), at(25, 22)), undefined],
  ['all day yesterday', allDay(23), undefined],
  ['all day today', allDay(24), ['All day', undefined]],
  ['all day from today until Saturday', allDay(24, 26), ['All day', 'until Sat']],
  ['all day from today until the Saturday after next', allDay(24, 33), ['All day', 'until 02.01.2027']],
  ['all day tomorrow', allDay(25), ['All day', 'Tomorrow']],
  ['all day the day after tomorrow', allDay(26), undefined],
])('%s', (_, appointment, hours) => {
  expect(upcomingAppointments([appointment], [], now).map(appointment => timeTexts(appointment, now))).toEqual(
    hours ? [hours] : [],
  )
})

it('filters by calendar, whether the IDs are strings or numbers', () => {
  const appointment = timed(at(25, 9), at(25, 10))
  const isShown = (calendars: string[]) => upcomingAppointments([appointment], calendars, now).length === 1
  expect([[], ['7'], ['8'], ['8', '7']].map(isShown)).toEqual([true, true, false, true])
})
