import type { PushPayload } from '../../../api/entries/notifications.ts'
import { generateKeyPairSync } from 'node:crypto'
import { statSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { parseDay } from '../../../api/time/days.ts'
import type { Delivery } from '../../core/sending/webPush.ts'
import { openHotel } from '../../testing/fixture.ts'
import { isInHours } from './options.ts'

afterEach(() => void vi.useRealTimers())

const point = generateKeyPairSync('ec', { namedCurve: 'P-256' }).publicKey.export({ type: 'spki', format: 'der' })
const keys = { p256dh: point.subarray(-65).toString('base64url'), auth: Buffer.alloc(16, 1).toString('base64url') }
const phone = (name: string) => ({
  type: 'fcm',
  registerID: JSON.stringify({ endpoint: `https://push.example/${name}`, keys }),
  appType: 'stavora',
  deviceID: 'd',
})

/** Opens a hotel in which Ben's phone is registered for push messages, and Ann writes news for everybody. */
async function openPhones() {
  const hotel = await openHotel()
  hotel.app.db.run(`UPDATE quorls SET products = '["news"]'`)
  const [ann, ben] = [hotel.enter(1), hotel.enter(2)]
  const sentMessages: { endpoint: string; message: PushPayload }[] = []
  const answers: Delivery[] = []
  hotel.app.webPush.send = async ({ endpoint }, message) => {
    sentMessages.push({ endpoint, message: JSON.parse(message) })
    return answers.shift() ?? 'sent'
  }
  const register = (name: string, who = ben) => hotel.post('/pushService/registerMobileClient', phone(name), who)
  expect((await register('ben')).json()).toEqual({ success: true, isValid: 1 })
  const write = (title: string) => hotel.post('/news/create', { public: 2, title, text: 'x', quorlID: 1 }, ann)
  const set = (type: string, value: unknown) =>
    hotel.post('/pushService/updatePushSettings', { type, value: JSON.stringify(value) }, ben)
  const titles = () => sentMessages.map(({ message }) => message.title)
  /** Resolves when all push messages are sent. */
  const waiting = `SELECT notificationID FROM pushes
    UNION ALL SELECT ID FROM notifications WHERE ID > (SELECT notificationID FROM pushedUntil)`
  const allSent = () => vi.waitFor(() => expect(hotel.app.db.all(waiting)).toEqual([]), { timeout: 10_000 })
  return { ...hotel, ann, ben, sentMessages, answers, register, write, set, titles, allSent }
}

test('a phone gets push messages at once, until its user signs out', async () => {
  const { sentMessages, register, write, titles, allSent, get, post, app, ben } = await openPhones()
  await write('The lift has stopped')
  await allSent()
  expect(sentMessages).toMatchObject([
    {
      endpoint: 'https://push.example/ben',
      message: { title: 'The lift has stopped', text: 'Published by Ann Lee: x', itemType: 'news', badge: 1 },
    },
  ])
  const { actionID } = sentMessages[0]!.message
  expect((await post('/fwd.json', { actionID, safe: true }, ben)).json().item).toMatchObject({ itemType: 'news' })

  await get('/user/logout', ben)
  await write('Nobody is there')
  await allSent()
  expect(app.db.all('SELECT * FROM pushClients')).toEqual([])
  expect(titles()).toEqual(['The lift has stopped'])
  expect((await register('ben', ben)).json().success).toBe(false)
})

test('for users of several hotels, a push message names the hotel', async () => {
  const { app, sentMessages, write, allSent } = await openPhones()
  app.db.run('INSERT INTO memberships (quorlID, userID) VALUES (2, 2)')
  await write('The lift has stopped')
  await allSent()
  expect(sentMessages[0]!.message.text).toBe('Seaview · Published by Ann Lee: x')
})

test('a moment without a text has the name of its hotel as title', async () => {
  const { app, ann, post, sentMessages, allSent } = await openPhones()
  app.db.run(`UPDATE quorls SET products = '["moments"]'`)
  const subjectID = app.db.insert('moments', { quorlID: 1, text: '', createrID: 2, createTime: 1 })
  const comment = { includeMoment: true, subjectID, text: '<p>Lovely</p>', contentType: 'text/html', threadID: null }
  await post('/moments/comments/create', comment, ann)
  await allSent()
  expect(sentMessages[0]!.message).toMatchObject({ title: 'Seaview', text: 'Comment by Ann Lee: Lovely' })
})

test('a phone that is still registered for another user needs a new subscription', async () => {
  const { sentMessages, register, write, allSent, enter, post } = await openPhones()
  const dora = enter(4)
  expect((await register('ben', dora)).json().isValid).toBe(0)
  await register('dora', dora)
  await post('/pushService/removeMobileClient', phone('ben'), dora)
  await write('For all')
  await allSent()
  expect(sentMessages.map(({ endpoint }) => endpoint).sort()).toEqual([
    'https://push.example/ben',
    'https://push.example/dora',
  ])
})

test('a phone only gets what its user may read and wants to know', async () => {
  const { write, set, titles, sentMessages, allSent, app } = await openPhones()
  for (const [type, value, defaultValue] of [
    ['switch', false, true],
    ['news', false, true],
    ['muteQuorls', [1], []],
    [
      'timer',
      { start: 0, end: 24, weekdays: {} },
      { start: 0, end: 24, weekdays: { 1: true, 2: true, 3: true, 4: true, 5: true, 6: true, 7: true } },
    ],
  ] as const) {
    await set(type, value)
    await write(`Not with ${type}`)
    await allSent()
    await set(type, defaultValue)
  }
  expect(titles()).toEqual([])

  // The hotel's content is restricted to its own network. The phone may be anywhere, so messages must not contain the
  // post's text.
  app.db.run(`UPDATE quorls SET networks = '["127.0.0.1"]' WHERE ID = 1`)
  await set('sound', false)
  await write('Secret')
  await allSent()
  expect(JSON.stringify(sentMessages)).not.toContain('Secret')
  expect(sentMessages).toMatchObject([
    { message: { title: 'Seaview', text: 'There’s something new for you.', silent: true } },
  ])

  app.db.run("UPDATE memberships SET isActivated = '0' WHERE userID = 2")
  await write('After she has left')
  await allSent()
  expect(sentMessages).toHaveLength(1)
})

test('users can only switch notifications that they can get', async () => {
  const { app, post, ben } = await openPhones()
  app.db.run(`UPDATE quorls SET products = '["news", "moments", "ppm"]'`)
  const kinds = async () =>
    (await post('/pushService/getPushSettings', {}, ben)).json().types.map(({ type }: { type: string }) => type)
  expect(await kinds()).toEqual(['news', 'moment'])
  app.db.run("UPDATE memberships SET states = 'external' WHERE userID = 2")
  expect(await kinds()).toEqual(['news'])
})

test('undelivered messages are retried, and a phone whose subscription has expired registers again', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] })
  const { write, answers, titles, allSent, get, ben, app } = await openPhones()
  answers.push('later')
  await write('one')
  await vi.waitFor(() => expect(titles()).toEqual(['one']))
  vi.advanceTimersByTime(60_000)
  await allSent()
  answers.push('gone')
  await write('two')
  await allSent()
  expect(titles()).toEqual(['one', 'one', 'two'])
  expect(app.db.all('SELECT * FROM pushClients')).toEqual([])
  const reregisterHeader = async () => (await get('/quorl.json', ben)).headers['x-reregister-push']
  expect([await reregisterHeader(), await reregisterHeader()]).toEqual(['1', undefined])
})

test('a full disk stops no push messages, and repeats none', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] })
  const { app, write, titles, allSent } = await openPhones()
  app.db.run("CREATE TRIGGER isFull BEFORE DELETE ON pushes BEGIN SELECT RAISE(ABORT, 'disk full'); END")
  for (const title of ['one', 'two']) await write(title)
  await vi.waitFor(() => expect(titles()).toEqual(['one', 'two']))
  app.db.run('DROP TRIGGER isFull')
  vi.advanceTimersByTime(60_000)
  await allSent()
  expect(titles()).toEqual(['one', 'two'])
})

test("a push service that hangs doesn't delay the others", async () => {
  const { app, post, enter, write, titles } = await openPhones()
  const { registerID, ...dora } = phone('dora')
  const slow = { ...dora, registerID: registerID.replace('push.example', 'slow.example') }
  await post('/pushService/registerMobileClient', slow, enter(4))
  const { send } = app.webPush
  app.webPush.send = (to, ...message) =>
    to.endpoint.includes('slow') ? new Promise<Delivery>(() => {}) : send(to, ...message)
  for (const title of ['one', 'two']) await write(title)
  await vi.waitFor(() => expect(titles()).toEqual(['one', 'two']))
})

test('the server sends nothing to local addresses, and keeps its keys private', async () => {
  const { post, ben, dataDir, app } = await openPhones()
  for (const endpoint of ['http://push.example/', 'https://127.0.0.1/', 'https://[::1]/', 'https://2130706433/', 'x']) {
    const registerID = JSON.stringify({ endpoint, keys })
    const answer = await post('/pushService/registerMobileClient', { ...phone('x'), registerID }, ben)
    expect(answer.statusCode, endpoint).toBe(400)
  }
  expect(statSync(join(dataDir, 'pushKeys.json')).mode & 0o777).toBe(0o600)
  const { senderID } = (await post('/pushService/getSenderID', {}, ben)).json()
  expect([senderID, Buffer.from(senderID, 'base64url').length]).toEqual([app.webPush.publicKey, 65])
})

const week = (...days: number[]) => Object.fromEntries(days.map(day => [day, true]))
const [monday, tuesday] = [parseDay('07.12.2026')!, parseDay('08.12.2026')!]

test.each([
  ['at any time', { start: 0, end: 24, weekdays: week(1) }, monday, 23.9, true],
  ['on another day', { start: 0, end: 24, weekdays: week(2) }, monday, 12, false],
  ['before they begin', { start: 8, end: 17, weekdays: week(1) }, monday, 7.9, false],
  ['when they end', { start: 8, end: 17, weekdays: week(1) }, monday, 17, false],
  ['on a night shift', { start: 22, end: 6, weekdays: week(1) }, monday, 23, true],
  ['on the morning after it', { start: 22, end: 6, weekdays: week(1) }, tuesday, 5, true],
  ['on the morning before it', { start: 22, end: 6, weekdays: week(1) }, monday, 5, false],
  ['between two night shifts', { start: 22, end: 6, weekdays: week(1, 2) }, tuesday, 12, false],
])('hours for push messages: %s', (_, timer, day, hours, expected) =>
  expect(isInHours(timer, { day, seconds: hours * 3600 })).toBe(expected),
)
