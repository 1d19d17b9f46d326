import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'

test('a session lasts from the login to the logout', async () => {
  const { get, post } = await openHotel()
  const login = await post('/user/json-login', { username: ' ANN ', password: 'right password' })
  const { sessionID, xsrf_token, ...answer } = login.json()
  const user = { ID: 1, name: 'Ann Lee', homequorlID: 1, isAdmin: true }
  expect(answer).toMatchObject({ success: true, user, appVersions: { android: 62, ios: 62 } })

  const headers = { 'x-si': sessionID, 'x-xsrf-token': xsrf_token }
  const restored = await post('/user/sessionInfo.json', { webAppVersion: '12' }, headers)
  expect(restored.json()).toMatchObject({ success: true, user, xsrf_token })

  expect((await get('/user/logout?appOS=browserapp&appVersion=62', headers)).json()).toEqual({ success: true })
  expect((await get('/quorl.json', headers)).json()).toEqual({ success: false, error: 'no user' })
  const ended = await post('/user/sessionInfo.json', {}, headers)
  expect([ended.statusCode, ended.json()]).toEqual([200, { success: false, user: false }])
})

test('a password change can be retried after a lost response, though the old password is no longer valid', async () => {
  const { enter, post } = await openHotel()
  const request = { userID: 1, oldPWD: 'right password', newPWD: 'another password' }
  const change = async (key: string) =>
    (await post('/user/changePassword', request, { ...ann, 'x-request-key': key })).json()
  const ann = enter(1)
  expect(await change('first')).toEqual({ success: true })
  expect(await change('first')).toEqual({ success: true })
  expect(await change('second')).toMatchObject({ success: false })
})

test("users don't start with an area that they have no access to", async () => {
  const { app, post } = await openHotel()
  app.db.run("UPDATE users SET startingPage = 'news'")
  app.db.run("UPDATE memberships SET states = 'external,noNews' WHERE userID = 2")
  const beginsWith = async (username: string) =>
    (await post('/user/json-login', { username, password: 'right password' })).json().user.startingPage
  expect([await beginsWith('ann'), await beginsWith('ben')]).toEqual(['news', undefined])
})

test('the app of an edition only opens quorls of that edition', async () => {
  const { post } = await openHotel()
  const cases = [
    ['ann', 'stavora', undefined],
    ['ann', '', undefined],
    ['ann', 'salvora', 'wrongAppType'],
    ['cem', 'salvora', undefined],
    ['cem', 'plenora', 'wrongAppType'],
    ['cem', 'stavora', undefined],
  ]
  for (const [username, appType, error] of cases) {
    const answer = await post('/user/json-login', { username, appType, password: 'right password' })
    expect([username, appType, answer.json().error]).toEqual([username, appType, error])
  }
})
