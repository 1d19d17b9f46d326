import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { changeOptions, type PushOptions } from '../../core/accounts/userOptions.ts'
import { isMailServerUnreachable } from '../../core/sending/outbox.ts'
import type { Delivery } from '../../core/sending/webPush.ts'
import { secondsPerDay, secondsPerHour, secondsPerMinute } from '../../core/time/time.ts'
import type { ActionType } from '../../entries/notifications/actionTypes.ts'
import { requestAction, notify } from '../../entries/notifications/notify.ts'
import { openHotel } from '../../testing/fixture.ts'
import { openMailServer } from '../../testing/mailServer.ts'
import { saveEmailOptions } from '../emailOptions.ts'

afterEach(() => void vi.useRealTimers())

const [ann, ben, dora] = [1, 2, 4]
const noon = Date.UTC(2027, 0, 4, 12) / 1000

/** Opens a hotel with a mail server. Its clock only moves when a test says so. */
async function openMails(greetings: string[] = []) {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'], now: noon * 1000 })
  const { mails, smtpUrl } = await openMailServer({ greetings })
  const hotel = await openHotel({ smtpUrl, publicUrl: 'https://hotel.example/' })
  const { db } = hotel.app
  db.run(`UPDATE quorls SET products = '["news"]'`)
  db.run("UPDATE users SET email = login || '@hotel.example' WHERE ID != ?", ann)
  db.run(
    'INSERT INTO posts (ID, kind, quorlID, title, text, readPublic, createrID, createTime, lastAction) VALUES (1, ?, 1, ?, ?, 2, 1, 1, 1)',
    'news',
    'Water is off',
    '',
  )
  const entry = { kind: 'news', ID: 1, dayID: 0, quorlID: 1 }
  let now = noon
  function pass(seconds: number) {
    now += seconds
    vi.setSystemTime(now * 1000)
    vi.advanceTimersByTime(secondsPerMinute * 1000)
  }
  /** Registers a device for each of these results of sending it a push message. */
  function registerPhones(userID: number, deliveries: (Delivery | 'rejected')[]) {
    for (const [index, delivery] of deliveries.entries()) {
      const session = `${userID} ${index}`
      db.insert('sessions', { hash: session, userID, deviceID: '', appOS: '', webAppVersion: '', lastUse: noon })
      db.insert('pushClients', { endpoint: `https://push.example/${session}/${delivery}`, keys: '{}', session })
    }
  }
  hotel.app.webPush.send = async ({ endpoint }) => {
    const delivery = endpoint.split('/').at(-1)!
    if (delivery === 'rejected') throw new Error('The message is invalid')
    return delivery as Delivery
  }
  return {
    ...hotel,
    db,
    registerPhones,
    tell: (people: number[]) => notify(db, { entry, action: 'create', userID: ann }, people),
    ask: (people: number[], action: ActionType = 'remind') => requestAction(db, { entry, action, userID: ann }, people),
    pass,
    /** Advances the clock by `seconds`, and returns the recipients of the emails that were sent meanwhile. */
    async after(seconds: number) {
      mails.length = 0
      pass(seconds)
      const isQuiet = 'SELECT 1 FROM noticeMails WHERE (isWaiting = 1 AND mailTime <= ?1 - 900) OR nextSummary <= ?1'
      await vi.waitFor(() => expect(db.all(isQuiet, now)).toEqual([]), { timeout: 20_000 })
      await new Promise(done => setTimeout(done, 300))
      // The mail server may be slow.
      await vi.waitFor(() => expect(readdirSync(join(hotel.dataDir, 'outbox'))).toEqual([]), { timeout: 20_000 })
      return mails.map(mail => /^To: (\w+)@/m.exec(mail)![1]).sort()
    },
    mails,
  }
}

test('unread notifications are sent in one email after 15 minutes, once', async () => {
  const { db, after, tell, ask, mails, get, enter } = await openMails()
  tell([ben, dora])
  expect(await after(13 * secondsPerMinute)).toEqual([])
  expect(await after(3 * secondsPerMinute)).toEqual(['ben', 'dora'])
  expect(mails[0]).toContain('https://hotel.example/#!/fwd/')
  expect(mails[0]).toContain('Subject: Water is off')
  expect(await after(secondsPerHour)).toEqual([])

  // The next email comes 15 minutes later, but not to users who have read the notification.
  ask([ben, dora])
  await get('/news.json/1', enter(dora))
  expect(await after(16 * secondsPerMinute)).toEqual(['ben'])

  // Emails to a shared address have no details, and new users get none.
  db.run("UPDATE users SET email = 'desk@hotel.example' WHERE ID IN (2, 4)")
  tell([ben])
  expect(await after(secondsPerHour)).toEqual(['desk'])
  expect(mails[0]).not.toContain('Water is off')
  db.run('UPDATE users SET isNew = 1 WHERE ID = 2')
  tell([ben])
  expect(await after(secondsPerHour)).toEqual([])
})

test('notifications that arrive while the mail server is unavailable are sent in one email afterwards', async () => {
  const greetings = Array<string>(6).fill('421 Away')
  const { db, pass, after, ask } = await openMails(greetings)
  // Two connections fail each minute: one for the email, and one that checks whether the email itself was the reason.
  for (const left of [4, 2, 0]) {
    ask([ben])
    pass(16 * secondsPerMinute)
    await vi.waitFor(() => expect(greetings).toHaveLength(left))
  }
  pass(secondsPerMinute)
  await vi.waitFor(() => expect(isMailServerUnreachable(db)).toBe(false))
  expect(await after(secondsPerMinute)).toEqual(['ben'])
  expect(await after(secondsPerHour)).toEqual([])
})

test("notifications stay queued while emails can't be written", async () => {
  const { app, after, ask } = await openMails()
  const { sendMail } = app
  app.sendMail = () => Promise.reject(new Error('disk full'))
  ask([ben])
  expect(await after(16 * secondsPerMinute)).toEqual([])
  ask([ben])
  expect(await after(16 * secondsPerMinute)).toEqual([])
  app.sendMail = sendMail
  expect(await after(16 * secondsPerMinute)).toEqual(['ben'])
  expect(await after(16 * secondsPerMinute)).toEqual(['ben'])
})

test('a daily summary comes at the selected time, and only action requests before', async () => {
  const { db, after, tell, ask, mails } = await openMails()
  saveEmailOptions(db, ben, { dailySummary: { active: true, time: Date.UTC(2027, 0, 1, 8) / 1000 } })
  tell([ben])
  expect(await after(secondsPerHour)).toEqual([])
  ask([ben])
  expect(await after(secondsPerHour)).toEqual(['ben'])
  expect(await after(18 * secondsPerHour + secondsPerMinute)).toEqual(['ben'])
  expect(mails[0]).toContain('Reminder from Ann Lee')
  db.run('UPDATE notifications SET isOpen = 0')
  db.run('DELETE FROM posts')
  expect(await after(secondsPerDay)).toEqual([])
})

test('a delayed summary leaves nothing out', async () => {
  const { db, after, tell, mails } = await openMails()
  saveEmailOptions(db, ben, { dailySummary: { active: true, time: noon - secondsPerHour / 2 } })
  tell([ben])
  expect(await after(secondsPerDay + secondsPerHour)).toEqual(['ben'])
  expect(mails[0]).toContain('Published by Ann Lee')
})

test('reminders are sent at their time, even if all else waits for the summary', async () => {
  const { db, after, tell, enter, post, mails } = await openMails()
  saveEmailOptions(db, ben, { dailySummary: { active: true, time: Date.UTC(2027, 0, 1, 8) / 1000 } })
  tell([ben, dora])
  for (const who of [ben, dora])
    await post(
      '/watchList/add/news',
      { id: 1, notes: 'Fill the jugs', remindTime: noon + secondsPerHour - 30 },
      enter(who),
    )
  db.run('UPDATE sessions SET lastUse = 0')
  expect(await after(secondsPerMinute)).toEqual([])
  await after(secondsPerHour - 3 * secondsPerMinute)
  expect(await after(secondsPerMinute)).toEqual(['ben', 'dora'])
  expect(mails[0]).toContain('Fill the jugs')
  expect(await after(secondsPerHour)).toEqual([])
})

test('reminders are not sent to users of the open app, unless they leave it without reading', async () => {
  const { after, enter, post } = await openMails()
  for (const who of [ben, dora])
    await post(
      '/watchList/add/news',
      { id: 1, notes: 'Fill the jugs', remindTime: noon + 10 * secondsPerMinute - 30 },
      enter(who),
    )
  await after(7 * secondsPerMinute)
  await post('/notifications.json', {}, enter(ben))
  expect(await after(2 * secondsPerMinute)).toEqual(['dora'])
  expect(await after(4 * secondsPerMinute)).toEqual(['ben'])
})

test('a summary lists what is due, except for hotels that are restricted to their own network', async () => {
  const { db, after, post, enter, mails } = await openMails()
  db.run(`UPDATE quorls SET products = '["news", "tasks2"]'`)
  saveEmailOptions(db, ben, { dailySummary: { active: true, time: Date.UTC(2027, 0, 1, 8) / 1000 } })
  await post(
    '/tasks2/edit',
    {
      editOptions: { taskID: 0, type: 'TASK', sendCreateNotification: false },
      stateOptions: { finishType: 'one' },
      timeOptions: { start: `@${noon + secondsPerDay}` },
      basicData: { head: 'Secret party', text: '', quorlID: 1, isPublic: 1 },
      recipients: { user: [ben] },
      observers: {},
    },
    enter(ann),
  )
  expect(await after(20 * secondsPerHour + secondsPerMinute)).toEqual(['ben'])
  expect(mails[0]).toContain('Secret party')
  db.run('UPDATE taskDays SET deadline = deadline + ?', secondsPerDay)
  db.run('UPDATE quorls SET networks = \'["10.9.9.0/24"]\'')
  expect(await after(secondsPerDay)).toEqual([])
})

test('a hotel that is restricted to its own network is listed once in an email, without details', async () => {
  const { db, after, mails } = await openMails()
  saveEmailOptions(db, ben, { htmlFormat: false })
  const columns = 'kind, quorlID, title, text, readPublic, createrID, createTime, lastAction'
  db.run(`INSERT INTO posts (${columns}) SELECT ${columns} FROM posts`)
  db.run('UPDATE quorls SET networks = \'["10.9.9.0/24"]\'')
  for (const ID of [1, 2])
    notify(db, { entry: { kind: 'news', ID, dayID: 0, quorlID: 1 }, action: 'create', userID: ann }, [ben])
  expect(await after(secondsPerHour)).toEqual(['ben'])
  expect(mails[0]!.match(/fwd/g)).toHaveLength(1)
})

test('no emails about disabled types', async () => {
  const { db, after, tell } = await openMails()
  saveEmailOptions(db, dora, { off: ['news'] })
  tell([dora])
  expect(await after(secondsPerHour)).toEqual([])
})

const atNoTime = { timer: { start: 0, end: 24, weekdays: {} } }

test.each<[situation: string, PushOptions, deliveries: (Delivery | 'rejected')[], recipients: string[]]>([
  ['was delivered', {}, ['sent'], []],
  ['was delivered to one of two devices', {}, ['gone', 'sent'], []],
  ['was not sent because of the hours', atNoTime, ['sent'], ['ben']],
  ['was rejected', {}, ['rejected'], ['ben']],
  ['had no device any more', {}, ['gone'], ['ben']],
  ['is still being retried', {}, ['later'], ['ben']],
])('emails after a push message that %s', async (_, push, deliveries, recipients) => {
  const { db, after, tell, registerPhones } = await openMails()
  registerPhones(ben, deliveries)
  changeOptions(db, ben, { push })
  tell([ben])
  await after(secondsPerMinute)
  expect(await after(secondsPerHour)).toEqual(recipients)
})

test('a reminder is sent by email only if its push message fails', async () => {
  const { after, enter, post, registerPhones } = await openMails()
  registerPhones(ben, ['sent'])
  registerPhones(dora, ['later'])
  const remindTime = noon + 10 * secondsPerMinute - 30
  for (const who of [ben, dora])
    await post('/watchList/add/news', { id: 1, notes: 'Fill the jugs', remindTime }, enter(who))
  expect(await after(10 * secondsPerMinute)).toEqual([])
  expect(await after(3 * secondsPerMinute)).toEqual(['dora'])
  expect(await after(secondsPerHour)).toEqual([])
})

test('a reminder that arrives while many notifications are queued is pushed first', async () => {
  const { db, after, tell, ask, registerPhones } = await openMails()
  registerPhones(ben, ['sent'])
  db.transaction(() => {
    for (let count = 0; count < 2001; count++) tell([dora])
  })
  const recipients = after(16 * secondsPerMinute)
  await setImmediate()
  ask([ben], 'due')
  expect(await recipients).toEqual(['dora'])
  expect(await after(secondsPerMinute)).toEqual([])
})
