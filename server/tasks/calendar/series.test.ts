import type { AppointmentEditRequest } from '../../../api/tasks/calendar.ts'
import { expect, test, vi } from 'vitest'
import { dateOf, dayOf, localTime, toUnixTime, weekdayOf, type Day } from '../../core/time/localTime.ts'
import { addDueOccurrences } from '../series/addOccurrences.ts'
import { ann, at, ben, dora, createCalendarTestHotel, timezone, today, type Changes, type Place } from './fixture.ts'
import { appointmentSeriesKind } from './series.ts'

const hour = 3600
const nextMonday = today + 8 - weekdayOf(today)
const text = (day: Day) => {
  const { year, month, dayOfMonth } = dateOf(day)
  return [dayOfMonth, month, year].map(part => String(part).padStart(2, '0')).join('.')
}
/** Returns the times of an appointment on this date, from one local hour to another. */
const from = (day: Day, start: number, end: number) => ({
  start: `@${toUnixTime({ day, seconds: start * hour }, timezone)}`,
  end: `@${toUnixTime({ day, seconds: end * hour }, timezone)}`,
})
const clock = (time: number) => {
  const { day, seconds } = localTime(time, timezone)
  return `${text(day)} ${seconds / hour}`
}

async function createHotel() {
  const hotel = await createCalendarTestHotel()
  const { app, call, edit } = hotel
  return {
    ...hotel,
    /** Returns when the occurrences begin, in local time. */
    starts: ({ taskID }: Place) =>
      app.db
        .all<{ startTime: number }>('SELECT startTime FROM appointmentDays WHERE taskID = ? ORDER BY 1', Number(taskID))
        .map(({ startTime }) => clock(startTime)),
    change: (place: Place, title: string, editMode: 'onlyMe' | 'future', timeOptions: object, more: Changes = {}) =>
      edit(ann, title, { ...more, editOptions: { ...place, editMode }, timeOptions } as Changes),
    remove: (place: Place, editMode: 'onlyMe' | 'future') =>
      call(ann, 'calendar2/delete', { editOptions: { ...place, editMode } }),
  }
}

const weekly = { repeatType: 'weekly', rate: 1 } as const
const until = (day: Day) => ({ ...weekly, repeatEndDate: text(day) })

test('a weekly appointment is stored two years ahead, at the same local time in summer and winter', async () => {
  const { create, rows, starts } = await createHotel()
  const event = await create('Briefing', { timeOptions: { ...from(nextMonday, 9, 9.5), ...weekly } })
  const days = starts(event)
  expect(days.length).toBeGreaterThan(100)
  expect(new Set(days.map(day => day.split(' ')[1]))).toEqual(new Set(['9']))
  expect(new Set(event.repeats!.map(({ date }) => date % (24 * hour))).size).toBe(2)
  const nextYear = await rows(ben, 330, 360)
  expect(nextYear.length).toBeGreaterThan(3)
  expect(nextYear[0]).toMatchObject({ title: 'Briefing', ownState: 'pending' })
})

test('all-day appointments keep their dates when daylight saving changes', async () => {
  const { create } = await createHotel()
  // The clocks change on the last Sunday of March, so that day has only 23 hours in London.
  const { year } = dateOf(today)
  const lastOfMarch = dayOf({ year: year + 1, month: 3, dayOfMonth: 31 })
  const sunday = lastOfMarch - (weekdayOf(lastOfMarch) % 7)
  const allDay = { allDay: 'on', ignoreHours: 'on', start: undefined, end: undefined } as const
  const event = await create('Season opens', {
    timeOptions: {
      ...allDay,
      startDate: text(sunday),
      endDate: text(sunday + 1),
    } as AppointmentEditRequest['timeOptions'],
  })
  expect([event.isAllDay, event.startTime, event.endTime]).toEqual([
    true,
    sunday * 24 * hour,
    (sunday + 2) * 24 * hour - 1,
  ])
  const night = await create('Stocktaking', {
    timeOptions: {
      start: `@${toUnixTime({ day: sunday - 1, seconds: 23 * hour }, timezone)}`,
      end: `@${toUnixTime({ day: sunday, seconds: 4 * hour }, timezone)}`,
    },
  })
  expect(night.endTime - night.startTime).toBe(4 * hour)
})

test('editing the title in the night when daylight saving begins does not move later occurrences', async () => {
  const { app, change, create, starts } = await createHotel()
  const lastOfMarch = dayOf({ year: dateOf(today).year + 1, month: 3, dayOfMonth: 31 })
  const sunday = lastOfMarch - (weekdayOf(lastOfMarch) % 7)
  const daily = { repeatType: 'daily', rate: 1 }
  const series = await create('Round', { timeOptions: { ...from(sunday - 1, 1.5, 1.75), ...daily } } as Changes)
  const night = { taskID: series.taskID, dayID: series.repeats![1]!.dayID }
  await change(night, 'Night round', 'future', { ...from(sunday, 2.5, 2.75), ...daily })
  vi.useFakeTimers({ toFake: ['Date'], now: (sunday + 9) * 24 * hour * 1000 })
  addDueOccurrences(app.db, appointmentSeriesKind)
  vi.useRealTimers()
  expect(starts(series).at(-1)).toMatch(/ 1.5$/)
})

test('an occurrence changes alone, or with all later ones', async () => {
  const { app, call, change, create, detail, remove, starts } = await createHotel()
  const end = nextMonday + 28
  const series = await create('Tasting', { timeOptions: { ...from(nextMonday, 9, 10), ...until(end) } })
  const place = (at: number): Place => ({ taskID: series.taskID, dayID: series.repeats![at]!.dayID })
  const on = (...days: [at: number, hour: number][]) => days.map(([at, hour]) => `${text(nextMonday + at)} ${hour}`)
  expect(starts(series)).toEqual(on([0, 9], [7, 9], [14, 9], [21, 9], [28, 9]))

  const collision = await change(place(1), 'Moved', 'onlyMe', from(nextMonday + 14, 9, 10))
  expect(collision).toMatchObject({
    errors: ['DAYID_COLLISION'],
    errorInfo: {
      appointment1: { name: 'Moved', start: toUnixTime({ day: nextMonday + 14, seconds: 9 * hour }, timezone) },
      appointment2: { name: 'Tasting', start: toUnixTime({ day: nextMonday + 14, seconds: 9 * hour }, timezone) },
    },
  })
  expect((await change(place(1), 'Moved', 'onlyMe', from(nextMonday + 9, 15, 16))).event.title).toBe('Moved')
  expect((await remove(place(3), 'onlyMe')).success).toBe(true)
  expect(starts(series)).toEqual(on([0, 9], [9, 15], [14, 9], [28, 9]))
  await call(ben, 'calendar2/doAction', { ...place(4), userID: ben, action: 'accept' })
  await call(ben, 'calendar/comments/create', { ...place(4), text: 'Which wine?', contentType: 'text/plain' })

  // Moves the third and all later occurrences to Tuesdays. The deleted occurrence stays deleted, and the participants
  // have to respond again.
  const moved = { ...from(nextMonday + 15, 11, 12), ...until(end + 8), dayOfWeek: [2] }
  expect((await change(place(2), 'Wine tasting', 'future', moved)).success).toBe(true)
  expect(starts(series)).toEqual(on([0, 9], [9, 15], [15, 11], [29, 11], [36, 11]))
  const last = await detail(ann, place(4))
  expect([last.title, last.ownState, last.userStates[0]?.stateString]).toEqual(['Wine tasting', undefined, 'pending'])
  expect(last.commentPool?.threads[0]?.commentCount).toBe(1)
  expect((await detail(ann, place(0))).title).toBe('Tasting')

  expect((await remove(place(2), 'future')).success).toBe(true)
  expect(starts(series)).toEqual(on([0, 9], [9, 15]))
  for (const at of [0, 1]) expect((await remove(place(at), 'onlyMe')).success).toBe(true)
  for (const table of ['appointments', 'appointmentDays', 'appointmentVersions', 'comments', 'entryReaders']) {
    expect([table, app.db.all(`SELECT * FROM ${table}`)]).toEqual([table, []])
  }
})

test('an occurrence that was edited alone takes over only what changes in all later ones', async () => {
  const { change, create, detail, starts } = await createHotel()
  const open = { basicData: { isPublic: 2 } }
  const series = await create('Tasting', {
    timeOptions: { ...from(nextMonday, 9, 10), ...until(nextMonday + 28) },
    ...open,
  })
  const place = (at: number): Place => ({ taskID: series.taskID, dayID: series.repeats![at]!.dayID })
  const own = { basicData: { isPublic: 2, text: 'Two of them' }, recipients: { user: [ben, dora] } }
  await change(place(2), 'Wine tasting', 'onlyMe', from(nextMonday + 15, 14, 16), own)
  await change(
    place(1),
    'Tasting',
    'future',
    { ...from(nextMonday + 7, 9, 10), ...until(nextMonday + 28) },
    {
      basicData: { isPublic: 0, calendarID: 2 },
      notificationOptions: { role: { RECIPIENTS: 30 } },
    },
  )
  const changed = { isPublic: 0, calendarID: 2, reminder: { RECIPIENTS: '30' } }
  for (const at of [1, 3, 4])
    expect(await detail(ann, place(at))).toMatchObject({ title: 'Tasting', text: '', ...changed })
  const { realRecipients, ...event } = await detail(ann, place(2))
  expect(event).toMatchObject({ title: 'Wine tasting', text: 'Two of them', ...changed })
  expect(realRecipients).toEqual({ user: [ben, dora], group: [] })
  expect(starts(series)[2]).toBe(`${text(nextMonday + 15)} 14`)

  // A new time applies to all occurrences, including its duration.
  await change(place(1), 'Tasting', 'future', { ...from(nextMonday + 7, 11, 13), ...until(nextMonday + 28) })
  const { startTime, endTime } = await detail(ann, place(2))
  expect([clock(startTime), clock(endTime)]).toEqual([`${text(nextMonday + 15)} 11`, `${text(nextMonday + 15)} 13`])
})

test('new occurrences get the content of their neighbours, not of later or deleted ones', async () => {
  const { app, change, create, remove, starts } = await createHotel()
  const [end, both] = [until(nextMonday + 23), { dayOfWeek: [1, 3] }]
  const series = await create('Winter', { timeOptions: { ...from(nextMonday, 9, 10), ...end } })
  const { taskID } = series
  const place = (at: number): Place => ({ taskID, dayID: series.repeats![at]!.dayID })
  const titles = 'SELECT title FROM appointmentDays JOIN appointmentVersions ON ID = versionID ORDER BY begins'
  const titlesAndStarts = () =>
    app.db.all<{ title: string }>(titles).map(({ title }, at) => `${title} ${starts(series)[at]}`)
  const winter = (...days: number[]) => days.map(at => `Winter ${text(nextMonday + at)} 9`)
  const spring = [14, 16, 21, 23].map(at => `Spring ${text(nextMonday + at)} 11`)

  await change(place(2), 'Spring', 'future', { ...from(nextMonday + 14, 11, 12), ...end })
  await change(place(0), 'Winter', 'future', { ...from(nextMonday, 9, 10), ...end, ...both })
  expect(titlesAndStarts()).toEqual([...winter(0, 2, 7, 9), ...spring])
  await remove(place(2), 'future')
  await change(place(1), 'Winter', 'future', { ...from(nextMonday + 7, 9, 10), ...until(nextMonday + 16), ...both })
  expect(titlesAndStarts()).toEqual(winter(0, 2, 7, 9, 14, 16))
})

test('new occurrences get the content of the edited one if all later ones have another', async () => {
  const { app, change, create, starts } = await createHotel()
  const end = until(nextMonday + 23)
  const { taskID, repeats } = await create('Winter', { timeOptions: { ...from(nextMonday, 9, 10), ...end } })
  const place = (at: number): Place => ({ taskID, dayID: repeats![at]!.dayID })
  await change(place(2), 'Spring', 'future', { ...from(nextMonday + 14, 11, 12), ...end })
  await change(place(1), 'Winter', 'future', { ...from(nextMonday + 7, 9, 10), ...end, dayOfWeek: [1, 3] })
  const titles = app.db.all<{ title: string }>(
    'SELECT title FROM appointmentDays JOIN appointmentVersions ON ID = versionID ORDER BY begins',
  )
  expect(titles.map(({ title }) => title)).toEqual(['Winter', 'Winter', 'Winter', ...Array(4).fill('Spring')])
  expect(starts({ taskID, dayID: 0 })[2]).toBe(`${text(nextMonday + 9)} 9`)
})

test('moving a series asks each user once to answer again, and not for past occurrences', async () => {
  const { app, call, change, create, starts } = await createHotel()
  const first = nextMonday - 14
  const both: Changes = { recipients: { user: [ben, dora] } }
  const series = await create('Briefing', { ...both, timeOptions: { ...from(first, 9, 10), ...until(first + 42) } })
  const places = [series, ...series.repeats!.slice(1)]
  for (const { taskID, dayID } of places) {
    await call(ben, 'calendar2/doAction', { taskID, dayID, userID: ben, action: 'accept' })
  }
  app.db.run('DELETE FROM notifications')
  await change(series, 'Briefing', 'future', { ...from(first, 11, 12), ...until(first + 42) }, both)
  const answers = app.db.all('SELECT 1 FROM appointmentAnswers JOIN appointmentDays USING (eventID)')
  const over = app.db.all('SELECT 1 FROM appointmentDays WHERE endTime <= unixepoch()')
  expect([over.length > 0, answers.length]).toEqual([true, over.length])
  const notified = () => app.db.all('SELECT userID, action FROM notifications')
  const toBoth = (action: string) => [ben, dora].map(userID => ({ userID, action }))
  expect(notified()).toEqual(toBoth('moveAll'))

  // Ending the series notifies users, too, and keeps past occurrences.
  app.db.run('DELETE FROM notifications')
  const begun = app.db.all('SELECT 1 FROM appointmentDays WHERE begins <= unixepoch()')
  await change(series, 'Briefing', 'future', from(first, 11, 12), both)
  expect(notified()).toEqual(toBoth('edit'))
  expect(starts(series)).toHaveLength(begun.length)
})

test('cancelling a series from a past occurrence on keeps those that have taken place since', async () => {
  const { create, remove, starts } = await createHotel()
  const first = nextMonday - 28
  const series = await create('Briefing', { timeOptions: { ...from(first, 9, 10), ...until(first + 42), rate: 2 } })
  await remove(series, 'future')
  expect(starts(series)).toEqual([`${text(first + 14)} 9`])
})

test('an appointment becomes a series, and a scheduled job adds occurrences to it', async () => {
  const { app, change, create, detail, starts } = await createHotel()
  const single = await create('Pool water', { timeOptions: from(nextMonday, 7, 8) })
  const { event } = await change(single, 'Pool water', 'future', { ...from(nextMonday, 7, 8), ...weekly, rate: 2 })
  expect(event.repeat).toMatchObject({ type: 'weekly', rate: 2 })
  const before = starts(single)
  vi.useFakeTimers({ toFake: ['Date'], now: at(60, 12) * 1000 })
  addDueOccurrences(app.db, appointmentSeriesKind)
  vi.useRealTimers()
  const after = starts(single)
  expect(after.length - before.length).toBeGreaterThan(2)
  expect(new Set(after).size).toBe(after.length)

  // If the edited series ends with this occurrence, the other ones don't change.
  const [, second] = (await detail(ann, single)).repeats!
  await change(second!, 'Last one', 'future', from(nextMonday + 14, 7, 8))
  expect(starts(single)).toEqual(before.slice(0, 2))
})
