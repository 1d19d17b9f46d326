import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'

test("deactivated users can't sign in until they are activated again, and nobody can deactivate themselves", async () => {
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

test('a user who leaves the home quorl gets a new home in another one, unless they soon return', async () => {
  const { app, enter, post } = await openHotel()
  app.db.run('INSERT INTO memberships (quorlID, userID) VALUES (2, 2)')
  const homeAfter = async (quorlID: number, hasLeft: boolean) => {
    await post('/admin/setHasLeft', { userID: 2, quorlID, hasLeft }, enter(1))
    return (await post('/user/json-login', { username: 'ben', password: 'right password' })).json().user?.homequorlID
  }
  expect(await homeAfter(2, true)).toBe(1)
  await homeAfter(2, false)
  expect([await homeAfter(1, true), await homeAfter(1, true)]).toEqual([2, 2])
  expect(await homeAfter(1, false)).toBe(1)

  await homeAfter(1, true)
  app.db.run('UPDATE memberships SET homeUntil = homeUntil - 31 * 86400')
  expect(await homeAfter(1, false)).toBe(2)
})
