import { expect, test } from 'vitest'
import { openHotel, type Hotel } from '../../testing/fixture.ts'

const ownToken = 'k3j2h1g0f9d8s7a6'
const host = 'hotel.example:8080'
const home = `http://${host}/#!/login`

const signOn = ({ app }: Hotel, fields: Record<string, string>) =>
  app.inject({
    method: 'POST',
    url: '/identity/login',
    headers: { host, 'content-type': 'application/x-www-form-urlencoded' },
    payload: new URLSearchParams({
      name: 'dora',
      password: 'right password',
      origin: home,
      ...fields,
    }).toString(),
  })

test('signs in through the identity provider', async () => {
  const hotel = await openHotel()
  const { get, post } = hotel
  const enter = async (username: string, appToken: string) =>
    (await post('/user/json-login', { username, password: null, appToken })).json().success

  const { loginType, authType, loginRedirect } = (await post('/user/loginName', { name: 'Dora' }, { host })).json()
  expect([loginType, authType]).toEqual(['singleSignOn', 'oauth'])
  const page = await get(`${loginRedirect}&appToken=${ownToken}&appOS=browserapp`, {
    host,
    'accept-language': 'fi-FI, de;q=0.8, en;q=0.5',
  })
  expect([page.statusCode, page.headers['content-type']]).toEqual([200, 'text/html; charset=utf-8'])
  expect(page.body).toContain('<html lang="de-DE">')

  expect((await signOn(hotel, { password: 'wrong' })).body).toContain('Wrong name or password')

  const { headers } = await signOn(hotel, { appToken: ownToken })
  const [, appToken = ''] = /^\/#!\/login\?appToken=(\w{20,})$/.exec(String(headers.location)) ?? []
  // The token from the link isn't enough to sign in. Whoever has created the link doesn't know the second token, which
  // only this browser has received.
  expect(await enter('dora', ownToken)).toBe(false)
  expect(await enter('ann', appToken)).toBe(false)
  expect(await enter('dora', appToken)).toBe(true)
  expect(await enter('dora', appToken)).toBe(false)

  const byPassword = await post('/user/json-login', { username: 'dora', password: 'right password' })
  expect(byPassword.json().success).toBe(false)
})

test.each([
  ['stavora://oauth', 303, 'stavora://oauth/TOKEN'],
  ['http://hotel.example:8080//evil.example/', 303, '/#!/login?appToken=TOKEN'],
  ['http://evil.example/', 400, undefined],
  ['http://hotel.example:8080@evil.example/', 400, undefined],
  ['//evil.example', 400, undefined],
  ['javascript:alert(1)', 400, undefined],
])('redirects only back to the app: %s', async (origin, status, location) => {
  const answer = await signOn(await openHotel(), { origin })
  expect([answer.statusCode, answer.headers.location?.toString().replace(/\w{40}$/, 'TOKEN')]).toEqual([
    status,
    location,
  ])
})
