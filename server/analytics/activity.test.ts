import { expect, test } from 'vitest'
import { grantAccess } from '../core/org/memberRights.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import { openHotel } from '../testing/fixture.ts'

const [ann, ben, , dora] = [1, 2, 3, 4]

test('counts users and devices by their last use, also after a session has ended', async () => {
  const { app, enter, get, post } = await openHotel()
  const { db } = app
  const ago = (days: number) => unixNow() - days * secondsPerDay
  db.run(`UPDATE quorls SET products = '["analytics"]'`)
  grantAccess(db, 1, null, { analytics: ['read'] })

  // Ann signed in long ago and is still active. Ben no longer is, and Dora never signed in.
  db.run('UPDATE users SET lastLogin = ? WHERE ID IN (?, ?)', ago(50), ann, ben)
  for (const [userID, deviceID] of [
    [ann, 'phone'],
    [ann, 'desk'],
    [ben, 'desk'],
    [ben, 'old phone'],
  ] as const) {
    db.insert('knownDevices', { userID, deviceID, lastUse: ago(50) })
  }
  const phone = enter(ann, 'phone')
  db.run('UPDATE sessions SET lastUse = ?', ago(10))
  const ask = async (what: string, ...minTime: number[]) =>
    (await post(`/analytics/getActive${what}`, { quorls: [1], minTime }, enter(dora))).json().result
  const moments = [ago(30), ago(7)]
  db.run('UPDATE users SET lastLogin = NULL WHERE ID = ?', dora)
  expect(await ask('Devices', ...moments)).toEqual([{ quorlID: 1, overall: 3, active: 1, last30: 1, last7: 0 }])

  await get('/user/rightInfo.json', phone)
  await get('/user/logout', phone)
  expect(await ask('Devices', ...moments)).toEqual([{ quorlID: 1, overall: 3, active: 1, last30: 1, last7: 1 }])
  expect(await ask('Users', 0, ...moments)).toEqual([{ quorlID: 1, overall: 3, active: 3, last30: 2, last7: 2 }])
  // A user of two hotels counts once in the total.
  grantAccess(db, 2, null, { analytics: ['read'] })
  const both = (
    await post('/analytics/getActiveUsers', { quorls: [1, 2], minTime: [0, ...moments] }, enter(ann))
  ).json()
  expect(both.result).toMatchObject([{ overall: 3 }, { overall: 2 }])
  expect(both.all).toMatchObject({ overall: 4 })
  expect((await post('/analytics/getActiveUsers', { quorls: [2], minTime: [0, 1, 1] }, enter(ben))).statusCode).toBe(
    403,
  )
})
