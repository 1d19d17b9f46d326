import type { RepeatRule } from '@api/time/repeats.ts'
import { afterEach, expect, it } from 'vitest'
import { adjustToDeadline, isEndInvalid, defaultRepeat, repeatFromEntry, repeatToRequest } from './repeatRule.ts'

const ownZone = process.env.TZ
afterEach(() => void (process.env.TZ = ownZone))

const seconds = (iso: string) => Date.parse(iso) / 1000
const chosen = (days: boolean[]) => days.flatMap((isOn, day) => (isOn ? day : []))

const rules: [deadline: string, rule: RepeatRule][] = [
  ['2027-01-04T08:00Z', { type: 'daily', rate: 3 }],
  // Near midnight at the hotel, so that users in other time zones see another weekday.
  ['2027-01-03T23:30Z', { type: 'weekly', rate: 2, dayOfWeek: [7, 1, 3], end: seconds('2027-03-28T12:00Z') }],
  ['2027-01-04T22:30Z', { type: 'weekly', rate: 1, dayOfWeek: [1], end: seconds('2027-10-31T12:00Z') }],
  ['2027-02-28T08:00Z', { type: 'monthly', rate: 1, dayInMonth: 31, end: seconds('2027-12-31T12:00Z') }],
  ['2027-01-25T08:00Z', { type: 'monthCount', rate: 6, end: seconds('2028-01-01T12:00Z') }],
  ['2028-02-29T08:00Z', { type: 'annual', rate: 1 }],
]
const readers = ['Pacific/Honolulu', 'Europe/London', 'Europe/Berlin', 'Pacific/Auckland']

it.each(readers.flatMap(reader => ['Europe/Berlin', 'Pacific/Auckland'].map(hotel => [reader, hotel] as const)))(
  'a rule that is opened in %s and saved unchanged stays the same in %s',
  (reader, hotel) => {
    process.env.TZ = reader
    for (const [due, rule] of rules) {
      const deadline = seconds(due)
      // The weekday of the deadline in the hotel's time zone is always included.
      const weekday = new Intl.DateTimeFormat('en', { weekday: 'short', timeZone: hotel }).format(deadline * 1000)
      const dueDay = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'].indexOf(weekday) + 1
      const sent = repeatToRequest(repeatFromEntry(rule, deadline, hotel), deadline, hotel)
      expect(sent).toMatchObject({ repeatType: rule.type, rate: rule.rate })
      expect(sent.dayInMonth).toBe(rule.dayInMonth)
      if (rule.dayOfWeek) expect(new Set(sent.dayOfWeek)).toEqual(new Set([...rule.dayOfWeek, dueDay]))
      const lastDay = (time: number, timeZone: string) => new Date(time * 1000).toLocaleDateString('en', { timeZone })
      const end = sent.repeatEndDate && lastDay(Number(sent.repeatEndDate.slice(1)), hotel)
      expect(end).toBe(rule.end && lastDay(rule.end, 'UTC'))
    }
  },
)

it('uses the planned date of a moved occurrence until it is moved again', () => {
  process.env.TZ = 'Pacific/Honolulu'
  const rule: RepeatRule = { type: 'weekly', rate: 1, dayOfWeek: [1], planned: seconds('2027-01-11T12:00Z') }
  // Wednesday and Thursday morning in Berlin.
  const [wednesday, thursday] = [seconds('2027-01-13T08:00Z'), seconds('2027-01-14T08:00Z')]
  const choice = repeatFromEntry(rule, wednesday, 'Europe/Berlin', 'future')
  expect(chosen(choice.repeatdays)).toEqual([0])
  expect(repeatToRequest(choice, wednesday, 'Europe/Berlin').dayOfWeek).toEqual([1])
  const moved = adjustToDeadline(choice, thursday, wednesday)
  expect(repeatToRequest(moved, thursday, 'Europe/Berlin').dayOfWeek).toEqual([4])
  // A copy of the occurrence repeats from its actual date, so Wednesday is selected, too.
  expect(chosen(repeatFromEntry(rule, wednesday, 'Europe/Berlin').repeatdays)).toEqual([0, 2])
})

it('shows weekdays and last day in the time zone of the user', () => {
  process.env.TZ = 'Pacific/Honolulu'
  const rule: RepeatRule = { type: 'weekly', rate: 1, dayOfWeek: [1, 4], end: seconds('2027-01-11T12:00Z') }
  // Monday morning in Berlin.
  const { repeatdays, repeatEnd } = repeatFromEntry(rule, seconds('2027-01-04T08:00Z'), 'Europe/Berlin')
  expect(chosen(repeatdays)).toEqual([0, 3])
  expect(new Date(repeatEnd! * 1000).getDate()).toBe(10)
})

it("converts the form's values to a request", () => {
  process.env.TZ = 'Europe/Berlin'
  const monday = seconds('2027-01-04T08:00Z')
  const choice = { ...defaultRepeat(), useRepeats: true, repeatdays: [true, false, false, false, false, false, false] }
  const send = (changes: object, deadline: number | null = monday) =>
    repeatToRequest({ ...choice, ...changes }, deadline)
  expect(send({})).toEqual({ repeatType: 'weekly', rate: 1, dayOfWeek: [7, 1] })
  expect(send({ repeatType: 'monthly', monthType: 'monthlyCount', repeatRate: 3 })).toEqual({
    repeatType: 'monthCount',
    rate: 3,
  })
  expect(send({ useRepeats: false })).toEqual({ repeatType: 'noRepeat' })
  expect(send({}, null)).toEqual({ repeatType: 'noRepeat' })
})

it('the weekdays follow the deadline', () => {
  process.env.TZ = 'Europe/Berlin'
  const [monday, mondayEvening, tuesday] = ['04T08:00Z', '04T20:00Z', '05T08:00Z'].map(day => seconds(`2027-01-${day}`))
  const both = { ...defaultRepeat(), repeatdays: [0, 1, 2, 3, 4, 5, 6].map(day => day === 1 || day === 4) }
  const days = (deadline?: number | null, former?: number) =>
    chosen(adjustToDeadline(both, deadline, former).repeatdays)
  expect(days(mondayEvening, monday)).toEqual([1, 4])
  expect(days(tuesday, monday)).toEqual([2])
  expect(days(tuesday)).toEqual([1, 2, 4])
  expect(days(null, monday)).toEqual([1, 4])
  expect(chosen(adjustToDeadline(both, tuesday, monday, true).repeatdays)).toEqual([2, 4])
})

it('the last day may be the day of the deadline, but not earlier', () => {
  process.env.TZ = 'Europe/Berlin'
  const ends = (repeatEnd: number | null) =>
    isEndInvalid({ ...defaultRepeat(), useRepeats: true, repeatEnd }, seconds('2027-01-04T18:00Z'))
  expect([null, seconds('2027-01-04T06:00Z'), seconds('2027-01-03T18:00Z'), Number.NaN].map(ends)).toEqual([
    false,
    false,
    true,
    true,
  ])
})
