import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'

const person = { givenName: 'Eve', surName: 'Ray', gender: 'female', pwd1: 'Long enough 1!', pwd2: 'Long enough 1!' }
const tap = { module: 'news', ID: 'A tap drips', quorlID: 1, public: 2, title: 'Taps', text: '<p>It drips.</p>' }

test.each<[path: string, body: object, table: string]>([
  ['/news/create', tap, 'posts'],
  // This request takes a while, since it hashes a password.
  ['/user/register', person, 'users'],
])('%s creates only one entry per idempotency key, however often it is sent', async (path, body, table) => {
  const { app, enter, post } = await openHotel()
  const count = () => app.db.get<{ count: number }>(`SELECT count(*) AS count FROM ${table}`)!.count
  const before = count()
  const send = async (who: object, key?: string) =>
    (await post(path, body, { ...who, ...(key && { 'x-request-key': key }) })).json()
  const ann = enter(1)
  const [first, again] = await Promise.all([send(ann, 'one'), send(ann, 'one')])
  expect(first).toMatchObject({ success: true })
  expect(again).toEqual(first)
  expect(count()).toBe(before + 1)

  // With another key, or without one, each request creates an entry: there may be two dripping taps.
  await send(ann, 'two')
  await send(ann)
  await send(ann)
  expect(count()).toBe(before + 4)
})

test('a rejected request can be retried, and a key is only valid for its user', async () => {
  const { app, enter, post } = await openHotel()
  const send = async (who: object, title: string) =>
    (await post('/news/create', { ...tap, title }, { ...who, 'x-request-key': 'one' })).json()
  expect(await send(enter(1), '')).toMatchObject({ success: false })
  expect(await send(enter(1), 'Taps')).toMatchObject({ success: true })
  expect(await send(enter(3), 'Taps')).toMatchObject({ success: false })
  expect(app.db.all('SELECT 1 FROM posts')).toHaveLength(1)
})

test('the same key with other input is a separate request, and reading stores no response', async () => {
  const { app, enter, post } = await openHotel()
  const who = { ...enter(1), 'x-request-key': 'one' }
  for (const title of ['Taps', 'Taps', 'Lamps']) await post('/news/create', { ...tap, title }, who)
  expect(app.db.all('SELECT title FROM posts ORDER BY ID')).toEqual([{ title: 'Taps' }, { title: 'Lamps' }])
  expect((await post('/pushService/getEmailSettings', {}, who)).json()).toMatchObject({ success: true })
  expect(app.db.all('SELECT 1 FROM answeredRequests')).toHaveLength(2)
})
