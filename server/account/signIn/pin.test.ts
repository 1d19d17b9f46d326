import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'

test('a PIN is set with the password, checked digit by digit, and can be reset on the login page', async () => {
  const { enter, get, post, loginDelays } = await openHotel()
  const ann = enter(1)
  const change = async (newPin: string, pwd?: string, who = ann) =>
    (await post('/user/changePin', { userID: 1, pwd, newPin }, who)).json().success
  const check = async (pin: string) => (await post('/user/checkPin', { pin }, ann)).json().pinCorrect

  expect(await check('1234')).toBe(false)
  expect([await change('123456', 'wrong'), await change('123456'), await change('12a4', 'right password')]).toEqual([
    false,
    false,
    false,
  ])
  expect(await change('123456', 'right password')).toBe(true)
  expect(await change('654321', 'right password', enter(2))).toBe(false)
  // An empty PIN changes nothing: the first steps always send one.
  expect(await change('')).toBe(true)

  loginDelays.length = 0
  expect([await check('1234'), await check('12345'), await check('123456')]).toEqual([false, false, true])
  expect(loginDelays).toEqual([])
  for (let guess = 0; guess < 12; guess++) await check(String(4000 + guess))
  expect(loginDelays).toEqual([250, 500])

  await get('/user/logout?newPin=true', ann)
  const again = await post('/user/json-login', { username: 'ann', password: 'right password' })
  expect(again.json()).toMatchObject({ info: 'requireNewPin', user: { mobilePinNotSet: true } })
})
