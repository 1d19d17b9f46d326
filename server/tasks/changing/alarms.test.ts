import { afterEach, expect, test, vi } from 'vitest'
import { dayOf, momentOf } from '../../core/time/localTime.ts'
import { hour, unixNow } from '../../core/time/time.ts'
import { ann, ben, dora, openTaskHotel } from '../fixture.ts'
import { ringAlarms } from './alarms.ts'

afterEach(() => void vi.useRealTimers())

const today = dayOf({ year: 2027, month: 6, dayOfMonth: 23 })
const at = (hours: number, day = today) => momentOf({ day, seconds: hours * 3600 }, 'Europe/London')

test('what the bell says of a deadline is true, stands beside what people did, and goes when it is over', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: at(7) * 1000 })
  const { act, app, call, create, detail, edit } = await openTaskHotel()
  const tells = async (userID: number) => {
    const { notifications } = await call(userID, 'notifications.json', {})
    return notifications.map(({ headline }: { headline: string }) => headline)
  }
  const goTo = (hours: number, day = today) => {
    vi.setSystemTime(at(hours, day) * 1000)
    ringAlarms(app.db)
  }
  const task = await create('Count the cash', {
    recipients: { user: [ben, dora] },
    timeOptions: { start: `@${at(12)}`, repeatType: 'daily', repeatEndDate: `@${at(12, today + 9)}` },
    notificationOptions: { role: { RECIPIENTS: 60 } },
  })
  goTo(11)
  expect(await tells(ben)).toEqual(['Assigned to you by Ann Lee. Due soon. Wed 23 June at 12:00'])
  goTo(12)
  expect(await tells(ben)).toEqual(['Assigned to you by Ann Lee. Due now. Wed 23 June at 12:00'])
  await detail(ben, task)
  expect(await tells(ben)).toEqual([])

  goTo(11, today + 1)
  goTo(11, today + 2)
  expect(await tells(ben)).toEqual(['Due soon. Fri 25 June at 12:00', 'Still to be done. Thu 24 June at 12:00'])
  goTo(12, today + 2)
  expect([await tells(ben), await tells(dora)]).toEqual([
    ['Due now. Fri 25 June at 12:00'],
    ['Assigned to you by Ann Lee. Wed 23 June at 12:00', 'Due now. Fri 25 June at 12:00'].reverse(),
  ])
  const third = (await detail(ann, task)).repeats!.find(({ deadline }) => deadline === at(12, today + 2))!
  await act(ben, third, 'cancel')
  expect([await tells(ben), (await tells(dora))[0]]).toEqual([
    [],
    'Given back by Ben Bo. Due now. Fri 25 June at 12:00',
  ])
  await act(ann, third, 'do', { userID: dora })
  expect((await tells(dora)).join()).not.toContain('Due')

  goTo(11, today + 3)
  expect(await tells(ben)).toEqual(['Due soon. Sat 26 June at 12:00'])
  const fourth = (await detail(ann, task)).repeats!.find(({ deadline }) => deadline === at(12, today + 3))!
  const later = { ...fourth, type: 'TASK' } as const
  await edit(ann, 'Count it later', {
    editOptions: later,
    timeOptions: { start: `@${at(18, today + 3)}` },
    recipients: { user: [ben, dora] },
  })
  expect((await tells(ben)).join()).not.toContain('Due')
})

/** Entries that are due in two hours, and whom the bell has told so. */
async function openDueSoon() {
  const hotel = await openTaskHotel()
  const { db } = hotel.app
  return {
    ...hotel,
    db,
    timeOptions: { start: `@${unixNow() + 2 * hour}` },
    ring() {
      db.run('UPDATE taskAlarms SET time = 1')
      ringAlarms(db)
    },
    told: () =>
      db
        .all<{ userID: number }>("SELECT userID FROM notifications WHERE action = 'deadline' AND isOpen = 1")
        .map(({ userID }) => userID),
  }
}

test.each([
  ['has accepted it', { needsAcception: 1 }, 'accept'],
  ['has done it and waits for a word', { needsEvaluation: 1 }, 'do'],
] as const)('whoever could do it reads no more of its deadline when another one %s', async (_, stateOptions, step) => {
  const { act, create, ring, timeOptions, told } = await openDueSoon()
  const task = await create('Count the cash', {
    stateOptions,
    recipients: { user: [ben, dora] },
    timeOptions,
    notificationOptions: { role: { RECIPIENTS: 60 } },
  })
  // Unless it has to be accepted first, he is at it, too.
  await act(ben, task, 'process')
  ring()
  expect(told()).toEqual([ben, dora])
  await act(dora, task, step)
  expect(told()).toEqual([])
})

test('who waits for several still reads that it is due soon when one of them has been confirmed', async () => {
  const { act, edit, ring, timeOptions, told } = await openDueSoon()
  const { event } = await edit(ben, 'Write down a recipe', {
    stateOptions: { finishType: 'all', needsEvaluation: 1 },
    recipients: { user: [ann, dora] },
    timeOptions,
    notificationOptions: { role: { CREATER: 60 } },
  })
  await act(dora, event, 'do')
  ring()
  await act(ann, event, 'finish', { userID: dora })
  expect(told()).toEqual([ben])
})

test('administrators hear in time of what somebody wanted to be reminded of who has left', async () => {
  const { db, edit, ring, timeOptions } = await openDueSoon()
  await edit(ben, 'Order the linen', {
    recipients: { user: [dora] },
    timeOptions,
    notificationOptions: { role: { CREATER: 60 } },
  })
  db.run("UPDATE memberships SET isActivated = '0' WHERE userID = ?", ben)
  ring()
  expect(db.all("SELECT userID FROM notifications WHERE action = 'deadline'")).toEqual([{ userID: ann }])
})
