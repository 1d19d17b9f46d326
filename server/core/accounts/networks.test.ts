import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'
import { isInNetworks } from './networks.ts'

test.for([
  [[], '203.0.113.9', true],
  [['203.0.113.9'], '203.0.113.9', true],
  [['203.0.113.9'], '203.0.113.10', false],
  [['10.1.0.0/16', '2001:db8::/32'], '10.1.200.3', true],
  [['10.1.0.0/16', '2001:db8::/32'], '2001:db8::7', true],
  [['10.1.0.0/16'], '::ffff:10.1.0.7', true],
  [['10.1.0.0/16'], '10.2.0.7', false],
  [['10.1.0.0/16'], '2001:db8::7', false],
] as const)('%j holds %s: %s', ([networks, address, expected]) => {
  expect(isInNetworks([...networks], address)).toBe(expected)
})

test("outside a quorl's networks its content is rejected, but users can sign in and see their colleagues", async () => {
  const { app, enter } = await openHotel()
  app.db.run(`UPDATE quorls SET networks = '["10.1.0.0/16"]' WHERE ID = 1`)
  const ask = async (userID: number, url: string, remoteAddress: string, quorl = '') => {
    const answer = await app.inject({ url, remoteAddress, headers: { ...enter(userID), 'x-quorl': quorl } })
    return [answer.statusCode, answer.json()]
  }
  const refusal = { success: false, error: 'IP not allowed', currentIP: '203.0.113.9' }

  expect(await ask(2, '/roomLocation/get', '10.1.4.4')).toMatchObject([200, { success: true }])
  expect(await ask(2, '/roomLocation/get', '203.0.113.9')).toEqual([403, { ...refusal, globalLock: true }])
  // Ann also belongs to Park, which has no such limit, so the app can switch there.
  expect(await ask(1, '/roomLocation/get', '203.0.113.9')).toEqual([403, { ...refusal, globalLock: false }])
  expect(await ask(1, '/roomLocation/get', '203.0.113.9', '2')).toMatchObject([200, { success: true }])

  const { quorls } = (await ask(2, '/quorl.json', '203.0.113.9'))[1]
  expect(quorls).toMatchObject([{ ID: 1 }])
  for (const url of ['/user.json', '/user/rightInfo.json', '/user/settings.json?userID=2']) {
    expect(await ask(2, url, '203.0.113.9')).toMatchObject([200, { success: true }])
  }
})
