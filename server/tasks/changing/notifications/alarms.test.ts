import { afterEach, expect, test, vi } from 'vitest'
import { dayOf, toUnixTime } from '../../../core/time/localTime.ts'
import { secondsPerHour, unixNow } from '../../../core/time/time.ts'
import { ann, ben, dora, openTaskHotel } from '../../fixture.ts'
import { sendDeadlineReminders } from './alarms.ts'

afterEach(() => void vi.useRealTimers())

const today = dayOf({ year: 2027, month: 6, dayOfMonth: 23 })
const at = (hours: number, day = today) => toUnixTime({ day, seconds: hours * 3600 }, 'Europe/London')

test('deadline notifications change when the task is due, and disappear when it is done, declined or moved', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: at(7) * 1000 })
  const { act, app, call, create, detail, edit } = await openTaskHotel()
  const headlinesFor = async (userID: number) => {
    const { notifications } = await call(userID, 'notifications.json', {})
    return notifications.map(({ headline }: { headline: string }) => headline)
  }
  const goTo = (hours: number, day = today) => {
    vi.setSystemTime(at(hours, day) * 1000)
    sendDeadlineReminders(app.db)
  }
  const task = await create('Count the cash', {
    recipients: { user: [ben, dora] },
    timeOptions: { start: `@${at(12)}`, repeatType: 'daily', repeatEndDate: `@${at(12, today + 9)}` },
    notificationOptions: { role: { RECIPIENTS: 60 } },
  })
  goTo(11)
  expect(await headlinesFor(ben)).toEqual(['Assigned to you by Ann Lee. Due soon. Wed 23 June at 12:00'])
  goTo(12)
  expect(await headlinesFor(ben)).toEqual(['Assigned to you by Ann Lee. Due now. Wed 23 June at 12:00'])
  await detail(ben, task)
  expect(await headlinesFor(ben)).toEqual([])

  goTo(11, today + 1)
  goTo(11, today + 2)
  expect(await headlinesFor(ben)).toEqual(['Due soon. Fri 25 June at 12:00', 'Still to do. Thu 24 June at 12:00'])
  goTo(12, today + 2)
  expect([await headlinesFor(ben), await headlinesFor(dora)]).toEqual([
    ['Due now. Fri 25 June at 12:00'],
    ['Assigned to you by Ann Lee. Wed 23 June at 12:00', 'Due now. Fri 25 June at 12:00'].reverse(),
  ])
  const third = (await detail(ann, task)).repeats!.find(({ deadline }) => deadline === at(12, today + 2))!
  await act(ben, third, 'cancel')
  expect([await headlinesFor(ben), (await headlinesFor(dora))[0]]).toEqual([
    [],
    'Given back by Ben Bo. Due now. Fri 25 June at 12:00',
  ])
  await act(ann, third, 'do', { userID: dora })
  expect((await headlinesFor(dora)).join()).not.toContain('Due')

  goTo(11, today + 3)
  expect(await headlinesFor(ben)).toEqual(['Due soon. Sat 26 June at 12:00'])
  const fourth = (await detail(ann, task)).repeats!.find(({ deadline }) => deadline === at(12, today + 3))!
  const later = { ...fourth, type: 'TASK' } as const
  await edit(ann, 'Count it later', {
    editOptions: later,
    timeOptions: { start: `@${at(18, today + 3)}` },
    recipients: { user: [ben, dora] },
  })
  expect((await headlinesFor(ben)).join()).not.toContain('Due')
})

/**
 * Creates a hotel for tasks that are due in two hours. `usersDueSoon` returns who has an unread "Due soon"
 * notification.
 */
async function createHotelWithDeadlines() {
  const hotel = await openTaskHotel()
  const { db } = hotel.app
  return {
    ...hotel,
    db,
    timeOptions: { start: `@${unixNow() + 2 * secondsPerHour}` },
    ring() {
      db.run('UPDATE taskAlarms SET time = 1')
      sendDeadlineReminders(db)
    },
    usersDueSoon: () =>
      db
        .all<{ userID: number }>("SELECT userID FROM notifications WHERE action = 'deadline' AND isOpen = 1")
        .map(({ userID }) => userID),
  }
}

test.each([
  ['has accepted it', { needsAcception: 1 }, 'accept'],
  ['has done it and waits for the evaluation', { needsEvaluation: 1 }, 'do'],
] as const)('recipients lose their deadline notification when a colleague %s', async (_, stateOptions, step) => {
  const { act, create, ring, timeOptions, usersDueSoon } = await createHotelWithDeadlines()
  const task = await create('Count the cash', {
    stateOptions,
    recipients: { user: [ben, dora] },
    timeOptions,
    notificationOptions: { role: { RECIPIENTS: 60 } },
  })
  // In the second case, Ben works on the task, too. In the first case this is rejected, since he would have to accept
  // it before.
  await act(ben, task, 'process')
  ring()
  expect(usersDueSoon()).toEqual([ben, dora])
  await act(dora, task, step)
  expect(usersDueSoon()).toEqual([])
})

test('confirming one result keeps the deadline notification while others are pending', async () => {
  const { act, edit, ring, timeOptions, usersDueSoon } = await createHotelWithDeadlines()
  const { event } = await edit(ben, 'Write down a recipe', {
    stateOptions: { finishType: 'all', needsEvaluation: 1 },
    recipients: { user: [ann, dora] },
    timeOptions,
    notificationOptions: { role: { CREATER: 60 } },
  })
  await act(dora, event, 'do')
  ring()
  await act(ann, event, 'finish', { userID: dora })
  expect(usersDueSoon()).toEqual([ben])
})

test('administrators get the deadline reminder of a creator who has left', async () => {
  const { db, edit, ring, timeOptions } = await createHotelWithDeadlines()
  await edit(ben, 'Order the linen', {
    recipients: { user: [dora] },
    timeOptions,
    notificationOptions: { role: { CREATER: 60 } },
  })
  db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", ben)
  ring()
  expect(db.all("SELECT userID FROM notifications WHERE action = 'deadline'")).toEqual([{ userID: ann }])
})
