import { expect, it } from 'vitest'
import { comingAppointments, comingHours } from './comingAppointments.ts'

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
  ['what is over', timed(at(24, 18), at(24, 20)), undefined],
  ['what goes on', timed(at(24, 18), at(24, 21)), ['18:00', '21:00']],
  ['what goes on since yesterday', timed(at(23, 18), at(24, 21)), ['until 21:00']],
  ['what is tomorrow', timed(at(25, 9), at(25, 10)), ['09:00', 'Tomorrow']],
  ['what begins later than in a day', timed(at(25, 21), at(25, 22)), undefined],
  ['all of yesterday', allDay(23), undefined],
  ['all of today', allDay(24), ['All day', undefined]],
  ['all of today until Saturday', allDay(24, 26), ['All day', 'until Sat']],
  ['all of today until another Saturday', allDay(24, 33), ['All day', 'until 02.01.2027']],
  ['all of tomorrow', allDay(25), ['All day', 'Tomorrow']],
  ['all of the day after', allDay(26), undefined],
])('%s', (_, appointment, hours) => {
  expect(comingAppointments([appointment], [], now).map(one => comingHours(one, now))).toEqual(hours ? [hours] : [])
})

it('shows the chosen calendars, whether their numbers are texts or not', () => {
  const appointment = timed(at(25, 9), at(25, 10))
  const isShown = (calendars: string[]) => comingAppointments([appointment], calendars, now).length === 1
  expect([[], ['7'], ['8'], ['8', '7']].map(isShown)).toEqual([true, true, false, true])
})
