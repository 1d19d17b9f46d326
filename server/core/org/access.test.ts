import type { FastifyRequest } from 'fastify'
import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'
import { findSession } from '../accounts/sessions.ts'
import { requireCurrentQuorl } from './access.ts'

const json = { 'content-type': 'application/json' }

test('rejects invalid requests with a reason', async () => {
  const { app, enter, log } = await openHotel({ logLevel: 'error' })
  const ann = enter(1)
  const withoutToken = { 'x-si': ann['x-si'] }
  const role = '{"userID": 2, "role": "", "externalOptions": null}'

  const cases = [
    ['GET', '/user.json', {}, '', 400, /^no user$/],
    ['GET', '/user.json', { 'x-si': 'made up' }, '', 400, /^no user$/],
    ['GET', '/user/logout', withoutToken, '', 403, /XSRF/],
    ['GET', '/user/logout', { ...ann, 'x-xsrf-token': enter(2)['x-xsrf-token'] }, '', 403, /XSRF/],
    ['POST', '/admin/changeRole', { ...json, ...withoutToken }, role, 403, /XSRF/],
    ['POST', '/admin/changeRole', { ...json, ...enter(2) }, role, 403, /administrators/],
    [
      'POST',
      '/admin/changeRole',
      { ...json, ...ann },
      '{"userID": {}, "role": "", "externalOptions": null}',
      400,
      /userID/,
    ],
    ['POST', '/user/json-login', json, '{"username": "ann"}', 400, /password/],
    ['POST', '/user/json-login', json, '{"username": 7, "password": "x"}', 400, /username/],
    ['POST', '/user/json-login', json, '{"username": ', 400, /JSON/],
    ['POST', '/user/json-login', json, `"${'x'.repeat(50_000_000)}"`, 413, /too large/],
    ['POST', '/user/json-login', json, '['.repeat(50_000) + ']'.repeat(50_000), 400, /deeply/],
    ['POST', '/tasks2.json', { ...json, ...ann }, `[${'{},'.repeat(100_000)}0]`, 400, /too long/],
    ['POST', '/user/json-login', json, '{"username": "\\\\\\"[{", "password": {"valueOf": 1}}', 400, /name/],
    ['POST', '/user/json-login', { 'content-type': 'text/xml' }, '<a/>', 415, /Media Type/],
    ['GET', '/nothing.json', {}, '', 404, /Not Found/],
    ['POST', '/nothing', json, '{}', 404, /Not Found/],
    ['POST', '/nothing.json', { ...json, ...ann }, '{}', 404, /Not Found/],
  ] as const
  for (const [method, url, headers, payload, status, error] of cases) {
    const answer = await app.inject({ method, url, headers, payload: payload || undefined })
    expect([url, answer.statusCode, answer.json()]).toEqual([
      url,
      status,
      { success: false, error: expect.stringMatching(error) },
    ])
  }
  expect(log).toEqual([])
})

test('an unexpected error returns an ID that is in the log', async () => {
  const { app, post, log } = await openHotel({ logLevel: 'error' })
  app.db.run('DROP TABLE feedback')
  const answer = await post('/error/post', { text: 'start', info: '' })
  expect(answer.statusCode).toBe(500)
  const { hash, ...rest } = answer.json()
  expect(rest).toEqual({ success: false, error: 'Internal Server Error' })
  expect(log.join()).toContain(hash)
})

test("the app names the current quorl, which has to be one of the user's", async () => {
  const { app, enter } = await openHotel()
  const quorlAs = (userID: number, quorl?: string) => {
    const session = findSession(app.db, enter(userID)['x-si'])
    return requireCurrentQuorl({ server: app, session, headers: { 'x-quorl': quorl } } as unknown as FastifyRequest)
  }
  expect([quorlAs(1), quorlAs(1, ''), quorlAs(1, '2'), quorlAs(2, '1')]).toEqual([1, 1, 2, 1])
  for (const foreign of ['2', '7', 'x']) expect(() => quorlAs(2, foreign)).toThrow('access')
})
