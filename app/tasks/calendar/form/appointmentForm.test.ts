import { defaultRepeat, type RepeatValues } from '@/entries/repeats/repeatRule.ts'
import { afterAll, expect, test } from 'vitest'

import {
  appointmentTiming,
  adjustedEnd,
  newAppointmentForm,
  templateTimes,
  invalidTimes,
  requestedTimes,
  valuesOfEditedTemplate,
  withInvalidTimes,
  type RequestedTime,
} from './appointmentForm.ts'

const ownZone = process.env.TZ
process.env.TZ = 'Europe/Berlin'
afterAll(() => void (process.env.TZ = ownZone))

const date = (text: string) => new Date(text.replace(' ', 'T'))
const at = (text: string) => date(text).getTime() / 1000
const localText = (time?: number | null) => time && new Date(time * 1000).toLocaleString('sv').slice(0, 16)

test.each<[now: string, RequestedTime, start: string, end: string]>([
  ['2026-12-23 10:10', {}, '2026-12-23 11:00', '2026-12-23 12:00'],
  ['2026-12-23 10:30', {}, '2026-12-23 11:30', '2026-12-23 12:30'],
  ['2026-12-23 10:00', { date: '23.12.2026' }, '2026-12-23 11:00', '2026-12-23 12:00'],
  ['2026-12-23 23:40', {}, '2026-12-24 00:30', '2026-12-24 01:30'],
  ['2026-12-23 10:10', { date: '2027-03-28' }, '2027-03-28 09:00', '2027-03-28 10:00'],
  ['2026-12-23 10:10', { time: String(at('2026-12-28 17:45')) }, '2026-12-28 09:00', '2026-12-28 10:00'],
  ['2026-12-23 10:10', { start: String(at('2026-12-28 17:45')) }, '2026-12-28 17:45', '2026-12-28 18:45'],
  ['2026-12-23 10:10', { date: 'tomorrow' }, '2026-12-23 11:00', '2026-12-23 12:00'],
])('default times at %s, with %j', (now, params, start, end) => {
  const { startTime, endTime } = requestedTimes(params, date(now))
  expect([startTime, endTime].map(localText)).toEqual([start, end])
})

test.each([
  ['is moved to the day before', '24 09:00', '23 09:00', '24 12:00', '23 12:00'],
  ['is moved to a later day', '24 09:00', '27 09:00', '24 12:00', '27 12:00'],
  ['ends at midnight, and is moved to the day before', '24 22:00', '23 22:00', '25 00:00', '24 00:00'],
  ['ends after midnight, and is moved to the day before', '24 22:00', '23 22:00', '25 02:00', '24 02:00'],
  ['ends after midnight, and is moved to the next day', '24 18:00', '25 18:00', '25 02:00', '26 02:00'],
  ['is moved to the morning', '24 16:30', '24 09:00', '24 17:30', '24 10:00'],
  ['is moved by its own length', '24 09:00', '24 10:00', '24 10:00', '24 11:00'],
  ['lasts for days, and is moved behind its end', '24 09:00', '27 14:00', '26 12:00', '27 15:00'],
  ['had its end before its start', '24 16:30', '24 09:00', '24 12:00', '24 12:00'],
  ['lasts for days, and begins earlier', '24 09:00', '23 09:00', '26 12:00', '26 12:00'],
])('adjusts the end of an appointment that %s', (_, previousStart, start, end, moved) => {
  const [before, now, last] = [previousStart, start, end].map(text => at(`2026-12-${text}`)) as [number, number, number]
  expect(localText(adjustedEnd(now, last, before))).toBe(`2026-12-${moved}`)
})

test('a night shift keeps its end time when it is moved out of the night in which summer time begins', () => {
  const [previousStart, end, start] = ['2027-03-27 22:00', '2027-03-28 06:00', '2027-03-26 22:00'].map(at)
  expect(localText(adjustedEnd(start!, end!, previousStart!))).toBe('2027-03-27 06:00')
  expect(localText(adjustedEnd(previousStart!, at('2027-03-27 06:00'), start!))).toBe('2027-03-28 06:00')
})

const thursdays: RepeatValues = {
  ...defaultRepeat(),
  useRepeats: true,
  repeatdays: [0, 1, 2, 3, 4, 5, 6].map(day => day === 4),
}

test.each<[what: string, RepeatValues, RequestedTime, start: string]>([
  ['single appointment, as many days ahead', defaultRepeat(), {}, '2027-03-02 14:00'],
  ['single appointment on a requested day', defaultRepeat(), { date: '28.03.2027' }, '2027-03-28 14:00'],
  [
    'single appointment at a requested time',
    defaultRepeat(),
    { start: String(at('2027-04-01 08:00')) },
    '2027-04-01 08:00',
  ],
  ['series, from its next day', thursdays, {}, '2027-03-04 14:00'],
  ['series, from its next day after the requested one', thursdays, { date: '05.04.2027' }, '2027-04-08 14:00'],
])('a template keeps time of day, length and repeat, but not its date: %s', (_, repeat, params, start) => {
  const form = { ...newAppointmentForm(), repeat, startTime: at('2026-12-24 14:00'), endTime: at('2026-12-24 15:30') }
  const timing = JSON.parse(JSON.stringify(appointmentTiming(form, date('2026-12-23 10:00'))))
  const result = templateTimes(timing, params, date('2027-03-01 10:00'))
  expect(localText(result.times.startTime)).toBe(start)
  expect(result.times.endTime! - result.times.startTime!).toBe(90 * 60)
  expect(result.repeat.useRepeats).toBe(repeat.useRepeats)
})

test('a template without a time still has none when it is edited', () => {
  const form = { ...newAppointmentForm(), startTime: null }
  const edited = valuesOfEditedTemplate(newAppointmentForm(), appointmentTiming(form), {})
  expect(edited).toMatchObject({ startTime: null, endTime: null })
})

test.each<[what: string, changes: object, isKept: boolean]>([
  ['an hour', {}, false],
  ['an end before the start', { endTime: at('2026-12-24 13:00') }, true],
  ['no start', { startTime: null }, true],
  ['a series that ends before it begins', { repeat: { ...thursdays, repeatEnd: at('2026-12-01 12:00') } }, true],
])('a draft stores invalid times beside its entry: %s', (_, changes, isKept) => {
  const validForm = { ...newAppointmentForm(), startTime: at('2026-12-24 14:00'), endTime: at('2026-12-24 15:00') }
  const form = { ...validForm, ...changes }
  const stored = JSON.parse(JSON.stringify(invalidTimes(form)))
  expect(Object.keys(stored).length > 0).toBe(isKept)
  expect(withInvalidTimes(validForm, stored)).toEqual(form)
})
