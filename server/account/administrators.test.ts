import { expect, test } from 'vitest'
import { isAdmin } from '../core/org/rights.ts'
import { openHotel } from '../testing/fixture.ts'

test("administrators appoint each other, and can reset each other's password", async () => {
  const { app, enter, post } = await openHotel()
  const { db } = app
  db.run("INSERT INTO groups (ID, quorlID, name, isPublic) VALUES (9, 1, 'MainAdmin', 0)")
  db.run('INSERT INTO groupMembers (groupID, userID) VALUES (9, 1)')
  db.run(`UPDATE quorls SET options = '{"resetPassword": {"value": "enabled"}}' WHERE ID = 1`)
  const [ann, ben, cem] = [1, 2, 3]
  const set = async (by: number, userID: number, isOn: boolean) =>
    (await post('/admin/setAdministrator', { userID, quorlID: 1, isAdmin: isOn }, enter(by))).statusCode

  expect(await set(ben, ben, true)).toBe(403)
  expect(await set(ann, ann, false)).toBe(403)
  // Cem works in another hotel, so Ann can't make him an administrator.
  expect(await set(ann, cem, true)).toBe(403)
  expect(await set(ann, ben, true)).toBe(200)
  const wish = { userID: ann, newPWD: 'first password', reason: 'Forgotten', quorlID: 1 }
  expect((await post('/user/resetPassword', wish, enter(ben))).json()).toEqual({ success: true, login: 'ann' })
  expect(await set(ben, ann, false)).toBe(200)
  expect([ann, ben].map(userID => isAdmin(db, userID, 1))).toEqual([false, true])
})

test("administrators can't take over the account of a user who also manages another hotel", async () => {
  const { app, enter, post } = await openHotel()
  const [ann, ben] = [1, 2]
  app.db.run(`UPDATE quorls SET options = '{"resetPassword": {"value": "enabled"}}' WHERE ID = 1`)
  app.db.run('INSERT INTO memberships (quorlID, userID) VALUES (2, ?)', ben)
  app.db.run('INSERT INTO groupMembers (groupID, userID) VALUES (2, ?)', ben)
  const attempt = async (path: string, body: object) =>
    (await post(`/user/${path}`, { userID: ben, ...body }, enter(ann))).json()

  const refusal = { success: false, errors: [expect.stringContaining('more rights than you')] }
  const password = { newPWD: 'first password', reason: 'Forgotten', quorlID: 1 }
  expect(await attempt('resetPassword', password)).toMatchObject(refusal)
  expect(await attempt('changeUserSettings', { email: 'ann@hotel.example' })).toMatchObject(refusal)
  expect(await attempt('changeUserSettings', { position: 'Porter', email: '' })).toMatchObject({ success: true })

  app.db.run('DELETE FROM groupMembers WHERE groupID = 2')
  expect(await attempt('changeUserSettings', { email: 'ben@hotel.example' })).toMatchObject({ success: true })
  expect(await attempt('resetPassword', password)).toMatchObject({ success: true })
})
