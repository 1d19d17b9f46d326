import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'

test('who no longer works here is shut out until she comes back, and nobody shuts out herself', async () => {
  const { enter, get, post } = await openHotel()
  const [ann, ben] = [enter(1), enter(2)]
  const leave = async (who: object, userID: number, hasLeft = true) =>
    (await post('/admin/setHasLeft', { userID, quorlID: 1, hasLeft }, { ...who })).statusCode
  const signIn = async () =>
    (await post('/user/json-login', { username: 'ben', password: 'right password' })).json().success
  expect([await leave(ben, 4), await leave(ann, 1), await leave(ann, 3)]).toEqual([403, 403, 403])
  expect(await signIn()).toBe(true)
  expect(await leave(ann, 2)).toBe(200)
  expect((await get('/user/2.json', ben)).statusCode).toBe(400)
  expect(await signIn()).toBe(false)
  await leave(ann, 2, false)
  expect(await signIn()).toBe(true)
})
