import { expect, test } from 'vitest'
import { daysOfAppointment } from './calendar.ts'
import { dateOf } from '../time/days.ts'
import { localTime } from '../time/localTime.ts'

const at = (text: string) => Date.parse(text) / 1000
const zones = ['Pacific/Honolulu', 'Europe/London', 'Europe/Berlin', 'Pacific/Auckland']

const daysIn = (zone: string, isAllDay: boolean, start: string, end: string) => {
  const appointment = { isAllDay, startTime: at(start), endTime: at(end) }
  const { first, last } = daysOfAppointment(appointment, time => localTime(time, zone).day)
  return [first, last].map(day => {
    const { month, dayOfMonth } = dateOf(day)
    return `${dayOfMonth}.${month}.`
  })
}

test.each([
  ['one day', '2026-03-29T00:00:00Z', '2026-03-29T23:59:59Z', ['29.3.', '29.3.']],
  ['over the spring change', '2026-03-28T00:00:00Z', '2026-03-30T23:59:59Z', ['28.3.', '30.3.']],
  ['over the autumn change', '2026-10-24T00:00:00Z', '2026-10-25T23:59:59Z', ['24.10.', '25.10.']],
])('an all-day appointment has the same date in every time zone: %s', (_, start, end, days) => {
  for (const zone of zones) expect(daysIn(zone, true, start, end)).toEqual(days)
})

test.each([
  ['Pacific/Honolulu', '2026-12-24T04:00:00Z', '2026-12-24T05:00:00Z', ['23.12.', '23.12.']],
  ['Europe/Berlin', '2026-12-24T21:00:00Z', '2026-12-25T01:00:00Z', ['24.12.', '25.12.']],
  ['Europe/Berlin', '2026-12-24T21:00:00Z', '2026-12-24T23:00:00Z', ['24.12.', '24.12.']],
  ['Europe/Berlin', '2026-10-25T00:30:00Z', '2026-10-25T01:30:00Z', ['25.10.', '25.10.']],
  ['Pacific/Auckland', '2026-04-04T13:30:00Z', '2026-04-04T14:30:00Z', ['5.4.', '5.4.']],
])('other appointments have the date in the time zone of the device: %s, %s', (zone, start, end, days) => {
  expect(daysIn(zone, false, start, end)).toEqual(days)
})
