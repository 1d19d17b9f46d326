import { afterAll, expect, it } from 'vitest'
import { firstDate, templateTiming, type TemplateTiming } from './firstDate.ts'
import { defaultRepeat, type RepeatValues } from './repeatRule.ts'

const ownZone = process.env.TZ
process.env.TZ = 'Europe/Berlin'
afterAll(() => void (process.env.TZ = ownZone))

const at = (text: string) => new Date(text.replace(' ', 'T')).getTime() / 1000
const formatted = (time?: number) =>
  time && new Date(time * 1000).toLocaleString('sv', { timeZone: 'Europe/Berlin' }).slice(0, 16)

const byRule = { timeUntilDeadline: 540, prioritizeRepeatOptions: true, hasRepeats: true }
const monthly = { ...byRule, repeatType: 'monthly' }
const count = { ...monthly, monthType: 'monthlyCount' }

it.each<[string, TemplateTiming, now: string, expected: string | undefined]>([
  [
    'Monday and Wednesday',
    { ...byRule, repeatType: 'weekly', dayOfWeek: [1, 3] },
    '2026-12-22 10:00',
    '2026-12-23 09:00',
  ],
  ['Sunday', { ...byRule, repeatType: 'weekly', dayOfWeek: [0] }, '2026-12-22 10:00', '2026-12-27 09:00'],
  ['today, still to come', { ...byRule, repeatType: 'weekly', dayOfWeek: [2] }, '2026-12-22 08:00', '2026-12-22 09:00'],
  [
    'weekly without weekdays',
    { ...byRule, repeatType: 'weekly', dayOfWeek: [] },
    '2026-12-22 10:00',
    '2026-12-23 09:00',
  ],
  ['daily, after its time', { ...byRule, repeatType: 'daily' }, '2026-12-22 10:00', '2026-12-23 09:00'],
  [
    'the fifth Friday in a month with four',
    { ...count, repeatNumber: 5, dayInWeekMonth: 5 },
    '2026-12-02 10:00',
    '2026-12-25 09:00',
  ],
  [
    'the fifth Friday in the next month',
    { ...count, repeatNumber: 5, dayInWeekMonth: 5 },
    '2026-12-26 10:00',
    '2027-01-29 09:00',
  ],
  ['the second Sunday', { ...count, repeatNumber: 2, dayInWeekMonth: 7 }, '2026-12-22 10:00', '2027-01-10 09:00'],
  ['the 31st in a short month', { ...monthly, dayInMonth: 31 }, '2027-02-03 10:00', '2027-02-28 09:00'],
  ['the 31st after that', { ...monthly, dayInMonth: 31 }, '2027-02-28 10:00', '2027-03-31 09:00'],
  [
    '29 February',
    { ...byRule, repeatType: 'annual', annualDate: at('2024-02-29 12:00') },
    '2027-01-01 10:00',
    '2027-02-28 09:00',
  ],
  [
    'a date of a later year',
    { ...byRule, repeatType: 'annual', annualDate: at('2030-12-24 12:00') },
    '2026-12-22 10:00',
    '2026-12-24 09:00',
  ],
  [
    'two hours from now',
    { timeUntilDeadline: 120, daysUntilDeadline: 0, relativeHour: true },
    '2026-12-22 10:10',
    '2026-12-22 12:10',
  ],
  [
    'two hours over a clock change',
    { timeUntilDeadline: 120, daysUntilDeadline: 0, relativeHour: 0 },
    '2027-03-28 01:30',
    '2027-03-28 04:30',
  ],
  [
    'nine o’clock after a clock change',
    { timeUntilDeadline: '540', daysUntilDeadline: '1' },
    '2027-03-27 22:00',
    '2027-03-28 09:00',
  ],
  ['midnight, in two days', { timeUntilDeadline: 0, daysUntilDeadline: 2 }, '2026-12-22 10:00', '2026-12-24 00:00'],
  ['an appointment', { timeUntilStart: 600, daysUntilStart: 1 }, '2026-12-22 10:00', '2026-12-23 10:00'],
  ['only a time', { timeUntilDeadline: 540 }, '2026-12-22 10:00', undefined],
  ['nothing', { prioritizeRepeatOptions: true }, '2026-12-22 10:00', undefined],
])('%s', (_, options, now, expected) => {
  expect(formatted(firstDate(options, new Date(at(now) * 1000)).deadline)).toBe(expected)
})

const weekdays = (...days: number[]) => [0, 1, 2, 3, 4, 5, 6].map(day => days.includes(day))

it.each<[deadline: string, Partial<RepeatValues>]>([
  ['2026-12-24 18:30', { useRepeats: false, repeatdays: weekdays(4) }],
  [
    '2026-12-23 06:30',
    { repeatType: 'daily', repeatRate: 2, repeatdays: weekdays(3), repeatEnd: at('2027-03-31 12:00') },
  ],
  ['2026-12-28 09:00', { repeatdays: weekdays(1, 4), repeatRate: 2 }],
  ['2026-12-31 09:00', { repeatType: 'monthly', repeatdays: weekdays(4) }],
  ['2026-12-28 09:00', { repeatType: 'monthly', monthType: 'monthlyCount', repeatdays: weekdays(1) }],
  ['2027-02-28 09:00', { repeatType: 'annual', repeatdays: weekdays(0), dayInMonth: 29 }],
])('a template of an entry due on %s with %j gives the same date and rule again', (due, changes) => {
  // Create the entry late on the previous day, or after the last date that the rule would have given.
  const now = new Date(Math.max(at('2026-12-22 22:10'), at(due) - 3 * 86_400) * 1000)
  const choice: RepeatValues = { ...defaultRepeat(), useRepeats: true, ...changes }
  const timing = JSON.parse(JSON.stringify(templateTiming(at(due), choice, now)))
  const { deadline, repeat } = firstDate(timing, now)
  expect(formatted(deadline)).toBe(due)
  expect({ ...choice, ...repeat }).toEqual(choice)
})

it('a template of an entry without a deadline has no timing', () => {
  expect(templateTiming(null, defaultRepeat())).toEqual({})
})
