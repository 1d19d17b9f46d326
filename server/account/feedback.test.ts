import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { openHotel } from '../testing/fixture.ts'

test('feedback is sent to the administrators, and logged', async () => {
  const { dataDir, enter, log, post } = await openHotel({ logLevel: 'warn' })
  const words = { type: 'question', t1: 'How do I turn it off?', t2: '' }
  expect((await post('/feedback/submit', words, enter(2))).json()).toEqual({ success: true })
  expect(log.join()).toContain(words.t1)
  const folder = join(dataDir, 'mail')
  await vi.waitFor(() => {
    const [mail] = readdirSync(folder).map(file => readFileSync(join(folder, file), 'utf8'))
    expect(mail).toMatch(/To: ann@hotel\.example[^]*How do I turn it off/)
    expect(mail).toContain(Buffer.from('Feedback from Ben Bo: Ask question').toString('base64'))
  })
})

test('errors of the app are logged, but no flood of them', async () => {
  const { app, enter, log, post } = await openHotel({ logLevel: 'warn' })
  const logged = () => log.join('').split('went wrong').length - 1
  const report = (who?: object) => post('/error/post', { text: 'it went wrong', info: '' }, { ...who })
  for (let count = 0; count < 25; count++) await report()
  expect(logged()).toBe(20)
  await report(enter(2))
  expect(logged()).toBe(21)

  const sources = JSON.stringify([...Array(1000).keys()].map(key => `source ${key}`))
  app.db.run(
    `INSERT INTO feedback (kind, source, record, createTime) SELECT 'error', value, '{}', unixepoch() FROM json_each(?)`,
    sources,
  )
  await report(enter(3))
  expect(logged()).toBe(21)
})

test('accepts feedback from anyone, and stores the latest', async () => {
  const { app, enter, get, post } = await openHotel()
  const hash = `"><script>alert(1)</script>`
  const page = await get(`/feedback/form?preSelect=error&hash=${encodeURIComponent(hash)}`)
  expect(page.body).toContain('value="&quot;&gt;&lt;script&gt;')
  expect(page.body).not.toContain('<script')

  const thanks = await app.inject({
    method: 'POST',
    url: '/feedback/form',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    payload: 'hash=1f&text=It+stopped',
  })
  expect(thanks.statusCode).toBe(200)
  const words = { type: 'question', t1: 'How?', t2: '\n\n Automatic Infos:\n App version: 62' }
  expect((await post('/feedback/submit', words, enter(2))).json()).toEqual({ success: true })
  expect((await post('/feedback/submit', words)).statusCode).toBe(400)
  await post('/error/post', { text: 'start', info: { list: [] }, level: 1 }, enter(2))
  const stored = () =>
    app.db.all<{ kind: string; userID: number; record: string }>('SELECT * FROM feedback ORDER BY ID')
  expect(stored()).toMatchObject([
    { kind: 'feedback', userID: null, record: '{"type":"error","text":"It stopped","hash":"1f"}' },
    { kind: 'feedback', userID: 2, record: JSON.stringify(words) },
    { kind: 'error', userID: 2, record: '{"text":"start","info":{"list":[]},"level":1}' },
  ])

  app.db.transaction(() => {
    for (let count = 0; count < 1000; count++) app.db.insert('feedback', { kind: 'error', record: '{}', createTime: 0 })
  })
  await post('/error/post', { text: 'newest', info: '' })
  expect(stored()).toHaveLength(1002)
  // A flood of reports from one source replaces only its own entries, not those of other users.
  expect(
    stored()
      .map(({ userID }) => userID)
      .slice(0, 4),
  ).toEqual([null, 2, 2, null])
  expect(stored().at(-1)!.record).toContain('newest')
})
