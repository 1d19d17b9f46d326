import { expect, test } from 'vitest'
import { openHotel } from '../testing/fixture.ts'

const answers = {
  subscribeNewsletter: false,
  sendEMailNotification: true,
  notificationTime: '4:30 PM',
  showUserImage: {},
  agb: { 1: true, 2: true },
  acceptpa: { 1: true, 2: false },
  gender: 'female',
  chosenGender: 'female',
  email1: 'ann@new.example',
  email2: 'ann@new.example',
  oldPwd: 'right password',
  pwd1: 'a new password',
  pwd2: 'a new password',
}

test('a new user has to complete the first steps before anything else', async () => {
  const { app, get, post } = await openHotel()
  app.db.run('UPDATE users SET isNew = 1, needsPassword = 1, needsPin = 1 WHERE ID = 1')
  app.db.run('UPDATE memberships SET acceptTime = NULL WHERE userID = 1')
  const signIn = async (password: string) => (await post('/user/json-login', { username: 'ann', password })).json()
  const { sessionID, xsrf_token, info } = await signIn('right password')
  expect(info).toBe('acceptionRequired')
  const ann = { 'x-si': sessionID, 'x-xsrf-token': xsrf_token }

  const refused = await get('/roomLocation/get', ann)
  expect([refused.statusCode, refused.json().reason]).toEqual([401, 'importantSettings required'])
  expect((await get('/quorl.json', ann)).statusCode).toBe(200)
  expect((await get('/user/importantSettings.json', ann)).json()).toMatchObject({
    newUser: true,
    needNewPWD: true,
    requireNewPin: true,
    gender: 'unknown',
    hasImage: false,
    homeQuorlId: 1,
    acceptAbb: { 1: true, 2: true },
    acceptPA: { 1: true, 2: true },
    email: 'ann@hotel.example',
  })

  const send = async (changes = {}) =>
    (await post('/user/setImportantSettings', { ...answers, ...changes }, ann)).json()
  expect((await send({ acceptpa: { 1: false, 2: true } })).error_msg).toMatch(/terms/)
  expect((await send()).error_msg).toMatch(/PIN/)
  expect((await post('/user/changePin', { newPin: '7788' }, ann)).json().success).toBe(true)
  expect(await send({ oldPwd: 'guessed' })).toMatchObject({ success: false, error: 'wrongOld' })
  expect((await send({ pwd1: 'short', pwd2: 'short' })).error_msg).toMatch(/8 characters/)
  expect(await send()).toEqual({ success: true })
  // A retry after a lost response succeeds, unless it contains another password.
  expect(await send()).toEqual({ success: true })
  expect(await send({ pwd1: 'another one', pwd2: 'another one' })).toMatchObject({ error: 'wrongOld' })

  expect((await get('/roomLocation/get', ann)).statusCode).toBe(200)
  // Ann has declined the agreement of the hotel Park, so it isn't one of her hotels.
  expect((await get('/quorl.json', ann)).json().quorls).toMatchObject([{ ID: 1 }])
  expect((await get('/user/importantSettings.json', ann)).json()).toMatchObject({
    newUser: false,
    acceptAbb: { 1: false },
    gender: 'female',
    email: 'ann@new.example',
    hadNotificationSummary: true,
    notificationSummarize: '16:30',
  })
  expect((await signIn('right password')).success).toBe(false)
  expect(await signIn('a new password')).toMatchObject({ success: true, user: { mobilePinNotSet: false } })
})

test('a changed privacy policy has to be confirmed within two weeks', async () => {
  const { app, enter, get, post } = await openHotel()
  const ben = enter(2)
  const changedDaysAgo = (days: number) =>
    app.db.run('UPDATE quorls SET privacyTime = ? WHERE ID = 1', Math.floor(Date.now() / 1000) - days * 86_400)
  const info = async () => (await post('/user/sessionInfo.json', {}, ben)).json().info
  const content = async () => (await get('/roomLocation/get', ben)).json().reason

  changedDaysAgo(13)
  expect([await info(), await content()]).toEqual(['reconfirmPrivacy', undefined])
  expect((await get('/user/importantSettings.json', ben)).json().allowSkip).toBe(true)
  changedDaysAgo(15)
  expect([await info(), await content()]).toEqual(['reconfirmPrivacy', 'reconfirmPrivacy'])
  expect((await get('/user/importantSettings.json', ben)).json().allowSkip).toBe(false)
  await get('/user/reconfirmPrivacy', ben)
  expect([await info(), await content()]).toEqual([undefined, undefined])
})
