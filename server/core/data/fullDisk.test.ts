import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'
import { fileSession } from '../accounts/fileTokens.ts'
import { writeSessions } from '../accounts/unwrittenSessions.ts'

test('with a full disk users can sign in, read and sign out, and get an error when saving', async () => {
  const { app, dataDir, enter, get, post, log } = await openHotel({ logLevel: 'error' })
  const ann = enter(1)
  const write = (text: string, who = ann) => post('/news/create', { public: 2, title: 'Menu', text, quorlID: 1 }, who)
  const { ID } = (await write('Soup')).json().news
  app.db.run("INSERT INTO staleNames (session, name) SELECT hash, 'rights' FROM sessions")
  const tippID = app.db.insert('tipps', { title: 'New', content: 'Look', isUpdate: 0, createTime: 1 })

  // Simulates a full disk: the database can't grow any more. Small changes still fit into its existing pages.
  app.db.get('PRAGMA max_page_count = 1')
  expect((await write('x'.repeat(90_000))).statusCode).toBe(507)
  app.db.get('PRAGMA query_only = ON')
  const refused = await write('Cake')
  expect(refused.statusCode).toBe(507)
  expect(refused.json().error).toMatch(/^Nothing can be saved/)
  expect(log.join('')).toContain(`Nothing can be written to ${dataDir}`)

  const signIn = async () => {
    const login = await post('/user/json-login', { username: 'ben', password: 'right password', deviceID: 'phone' })
    const { sessionID, xsrf_token, user } = login.json()
    return { headers: { 'x-si': sessionID, 'x-xsrf-token': xsrf_token }, SI: user.fileToken }
  }
  const read = async (who: object) => (await get(`/news.json/${ID}`, { ...who })).json().news?.text
  const [ben, again] = [await signIn(), await signIn()]
  expect([await read(ann), await read(ben.headers)]).toEqual(['Soup', 'Soup'])
  // With a full disk, the server can't delete a cache invalidation after sending it. So it must not send any: the app
  // would reload after each response.
  expect((await get('/user/rightInfo.json', ann)).headers).not.toHaveProperty('x-stavora-cache-update')
  expect((await post('/tipps/getByID', { tippID }, ann)).json()).toMatchObject({ currentTipp: { title: 'New' } })
  for (const who of [ann, again.headers]) {
    expect((await get('/user/logout', who)).json()).toEqual({ success: true })
    expect(await read(who)).toBeUndefined()
  }

  // Once the disk has space again, the changes that were kept in memory are stored.
  app.db.get('PRAGMA query_only = OFF')
  app.db.get('PRAGMA max_page_count = 1000000')
  writeSessions(app.db)
  expect(app.db.all('SELECT userID, deviceID FROM sessions')).toEqual([{ userID: 2, deviceID: 'phone' }])
  expect(fileSession(app.db, ben.SI, '')?.userID).toBe(2)
  expect(await read(ben.headers)).toBe('Soup')
})
