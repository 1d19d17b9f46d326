import { dayOf, type Day } from '@api/time/days.ts'
import { expect, it } from 'vitest'
import { comingFirst, placeAppointments } from './appointmentDays.ts'

const december = (dayOfMonth: number): Day => dayOf({ year: 2026, month: 12, dayOfMonth })
const at = (dayOfMonth: number, hour = 0) => december(dayOfMonth) * 86_400 + hour * 3600
/** Clocks that stand so many hours before UTC, or behind it. */
const clocks = (hours: number) => (time: number) => Math.floor((time + hours * 3600) / 86_400)

const timed = (title: string, startTime: number, endTime: number) => ({ title, startTime, endTime, isAllDay: false })
const allDay = (title: string, first: number, last = first) => ({
  title,
  startTime: at(first),
  endTime: at(last + 1) - 1,
  isAllDay: true,
})

it.each([
  ['a meeting stands on its day', timed('a', at(8, 9), at(8, 10)), 0, [8]],
  ['from 22 to 2 stands on both days', timed('a', at(8, 22), at(9, 2)), 0, [8, 9]],
  ['what ends at midnight is not on the next day', timed('a', at(8, 22), at(9)), 0, [8]],
  ['what began before the first day stands from it on', timed('a', at(5, 9), at(8, 9)), 0, [7, 8]],
  ['what goes on after the last day stands until it', timed('a', at(12, 9), at(20, 9)), 0, [12, 13]],
  ['what lies outside stands nowhere', timed('a', at(14, 1), at(14, 2)), 0, []],
  ['an evening west of UTC stays on its evening', timed('a', at(9, 1), at(9, 2)), -5, [8]],
  ['a morning east of UTC stands on its morning', timed('a', at(8, 20), at(8, 21)), 10, [9]],
  ['a whole day is the same west of UTC', allDay('a', 8), -11, [8]],
  ['whole days are the same east of UTC', allDay('a', 8, 10), 14, [8, 9, 10]],
])('%s', (_, appointment, hours, days) => {
  const placed = placeAppointments([appointment], december(7), december(13), clocks(hours))
  expect([...placed].filter(([, list]) => list.length).map(([day]) => day)).toEqual(days.map(december))
  expect(placed.size).toBe(7)
})

it('puts whole days first, then what begins earlier, wherever the clocks stand', () => {
  const list = [
    timed('late', at(9, 3), at(9, 4)),
    allDay('whole', 8),
    timed('early', at(8, 14), at(8, 15)),
    timed('since yesterday', at(8, 3), at(8, 7)),
  ]
  const day = placeAppointments(list, december(7), december(13), clocks(-5)).get(december(8))
  expect(day?.map(({ title }) => title)).toEqual(['whole', 'since yesterday', 'early', 'late'])
})

it('tells what comes next before what is over', () => {
  const list = [timed('long ago', at(1, 9), at(1, 10)), allDay('far', 20), timed('next', at(9, 9), at(9, 10))]
  const found = comingFirst([...list, timed('lately', at(7, 9), at(7, 10))], new Date(at(8, 12) * 1000))
  expect(found.map(({ title }) => title)).toEqual(['next', 'far', 'lately', 'long ago'])
})
