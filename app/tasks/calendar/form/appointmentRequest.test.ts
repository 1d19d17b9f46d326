/*
 * Checks the way of a calendar entry into the form and back into a request. `fromEvent` turns an
 * event into form values with stub names, and `toRequest` turns those into what is sent. The time
 * tests repeat this in three device time zones while the hotel stays in Berlin. `toMatchObject`
 * ignores fields that an expectation doesn't name.
 */
import type { TagInputItem } from '@/core/people/recipients.ts'
import { defaultRepeat } from '@/entries/repeats/repeatRule.ts'
import type { AppointmentEditRequest, CalendarEvent } from '@api/tasks/calendar.ts'
import { afterEach, describe, expect, test } from 'vitest'
import type { Names } from '../../form/formRequest.ts'
import { newAppointmentForm, type AppointmentForm } from './appointmentForm.ts'
import { fromEvent, toRequest, type SaveContext } from './appointmentRequest.ts'

const ownZone = process.env.TZ
afterEach(() => void (process.env.TZ = ownZone))

/**
 * `Date.parse` gives milliseconds, while events hold seconds. The texts passed here end in Z, so
 * the device's zone has no influence.
 */
const seconds = (iso: string) => Date.parse(iso) / 1000
const named = (type: 'user' | 'group', ID: unknown) => ({ type, ID, name: `${type} ${ID}` }) as TagInputItem
const node = (ID: unknown) => ({ type: 'category', ID, name: `node ${ID}`, shortName: '' }) as TagInputItem
const names: Names = {
  people: ({ user = [], group = [] }) => [...group.map(ID => named('group', ID)), ...user.map(ID => named('user', ID))],
  category: node,
  location: node,
}
const hotel = 'Europe/Berlin'
const changed = { taskID: 7, dayID: 20261224, editMode: 'future' as const }
const context: SaveContext = { quorlID: 1, changed, ticket: null, wasRepeated: true, timezone: hotel }

const event = (more: Partial<CalendarEvent>) =>
  ({
    taskID: 7,
    dayID: 20261224,
    quorlID: 1,
    calendarID: 4,
    title: 'Briefing',
    text: '<p>With <b>coffee</b></p>',
    startTime: seconds('2026-12-24T08:00Z'),
    endTime: seconds('2026-12-24T08:30Z'),
    isAllDay: false,
    locationID: 6,
    locExtra: 'by the window',
    tags: ['early', 'daily'],
    isPublic: 0,
    recipients: { user: [3], group: [4] },
    reminder: { CREATER: '', RECIPIENTS: '30', SUBSCRIBER: '15' },
    options: { finishType: 'all', notificationType: 'NONE', hasParticipation: true, recipientEdit: true },
    notificationConfig: { commentCreater: 0, createRecipient: 1 },
    ...more,
  }) as CalendarEvent

test('saving an unchanged appointment sends the loaded values', () => {
  const appointment = event({})
  // Some values change their form on the way: calendar 4 becomes '4', `true` becomes 1, and the
  // empty `CREATER` reminder becomes 'no'. 'NONE' switches `sendCreateNotification` off, which
  // `toRequest` turns back into 'NONE'.
  expect(toRequest(fromEvent(appointment, names), context)).toMatchObject({
    editOptions: { ...changed, sendCreateNotification: false },
    basicData: {
      head: appointment.title,
      text: appointment.text,
      calendarID: '4',
      locationID: 6,
      location: 'by the window',
      tags: 'early,daily',
      isPublic: 0,
      notifyType: 'NONE',
      notificationConfig: { commentCreater: 0, createRecipient: 1 },
    },
    stateOptions: { finishType: 'all', participation: 1, recipientEdit: 1 },
    notificationOptions: { role: { CREATER: 'no', RECIPIENTS: '30', SUBSCRIBER: '15' } },
    recipients: appointment.recipients,
  })
})

/**
 * The bounds are the first and last second of UTC days. In Honolulu, UTC midnight still belongs to
 * the day before, so reading the local date of `startTime` would give the wrong day.
 */
const allDay = (first: string, last: string, repeat?: CalendarEvent['repeat']) => ({
  isAllDay: true,
  startTime: seconds(`${first}T00:00:00Z`),
  endTime: seconds(`${last}T23:59:59Z`),
  repeat,
})
/**
 * In the last row, 22:30 UTC is 23:30 on Monday in Berlin but already Tuesday in Auckland, so
 * weekday 1 is right only in the hotel's zone. The end of that series is sent as 11:00 UTC, which
 * is noon in Berlin in winter.
 */
const times: [what: string, event: Partial<CalendarEvent>, sent: object][] = [
  ['an hour', {}, { start: `@${seconds('2026-12-24T08:00Z')}`, end: `@${seconds('2026-12-24T08:30Z')}` }],
  ['one day', allDay('2026-12-24', '2026-12-24'), { startDate: '24.12.2026', endDate: '24.12.2026', allDay: 'on' }],
  [
    'days over a clock change',
    allDay('2027-03-27', '2027-03-29'),
    { startDate: '27.03.2027', endDate: '29.03.2027', ignoreHours: 'on' },
  ],
  [
    'days that repeat',
    allDay('2027-01-04', '2027-01-04', {
      type: 'weekly',
      rate: 2,
      dayOfWeek: [1, 7],
      end: seconds('2027-03-31T12:00Z'),
    }),
    { startDate: '04.01.2027', repeatType: 'weekly', rate: 2, dayOfWeek: [7, 1], repeatEndDate: '31.03.2027' },
  ],
  [
    'the last day of each month',
    allDay('2027-02-28', '2027-02-28', { type: 'monthly', rate: 1, dayInMonth: 31 }),
    { startDate: '28.02.2027', repeatType: 'monthly', dayInMonth: 31 },
  ],
  [
    'a late hour that repeats on the weekdays of the hotel',
    {
      startTime: seconds('2027-01-04T22:30Z'),
      endTime: seconds('2027-01-04T23:30Z'),
      repeat: { type: 'weekly', rate: 1, dayOfWeek: [1, 3], end: seconds('2027-01-20T12:00Z') },
    },
    { start: `@${seconds('2027-01-04T22:30Z')}`, dayOfWeek: [1, 3], repeatEndDate: `@${seconds('2027-01-20T11:00Z')}` },
  ],
]
describe.each(['Pacific/Honolulu', 'Europe/Berlin', 'Pacific/Auckland'])('on a device in %s', zone => {
  test.each(times)('%s', (_, more, sent) => {
    // Set inside the test, because the callback of `describe.each` runs while tests are collected.
    // Set there, the last zone would apply to all of them.
    process.env.TZ = zone
    const { dayOfWeek = [], ...time } = toRequest(fromEvent(event(more), names, 'future', hotel), context).timeOptions
    const { dayOfWeek: days = [], ...rest } = sent as typeof time & { dayOfWeek?: number[] }
    expect(time).toMatchObject(rest)
    // Sets ignore the order, so [1, 7] may be sent as [7, 1]. A row that names no weekdays expects
    // none to be sent.
    expect(new Set(dayOfWeek)).toEqual(new Set(days))
  })
})

const start = seconds('2026-12-24T08:00Z')
/**
 * The end that lies three days early becomes the start, because `toRequest` takes the later of the
 * two. In the last row, 'onlyMe' becomes 'future' because a repeat rule is set while `wasRepeated`
 * is false.
 */
const cases: [what: string, form: Partial<AppointmentForm>, context: Partial<SaveContext>, request: object][] = [
  ['a new appointment has no ID', {}, { changed: undefined }, { editOptions: { taskID: 0 } }],
  ['a template', {}, { role: 'template' }, { editOptions: { type: 'CALENDAR_TEMPLATE' }, silent: true }],
  ['an appointment for everybody', { toAll: true }, {}, { recipients: { all: true }, basicData: { isPublic: 1 } }],
  [
    'an end before the start is moved to the start',
    { allDay: true, startTime: start, endTime: start - 3 * 86_400 },
    {},
    { timeOptions: { startDate: '24.12.2026', endDate: '24.12.2026' } },
  ],
  [
    'a new repeat rule begins with this occurrence',
    { startTime: start, endTime: start + 60, repeat: { ...defaultRepeat(), useRepeats: true } },
    { changed: { ...changed, editMode: 'onlyMe' }, wasRepeated: false },
    { editOptions: { editMode: 'future' } },
  ],
]
test.each(cases)('%s', (_, form, more, request) => {
  process.env.TZ = hotel
  // A key that is present but undefined still overrides, which is how the first row removes
  // `changed`.
  const sent: AppointmentEditRequest = toRequest({ ...newAppointmentForm(), ...form }, { ...context, ...more })
  expect(sent).toMatchObject(request)
})
