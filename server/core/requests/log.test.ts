import type { AddressInfo } from 'node:net'
import { connect } from 'node:net'
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'

test('logs no secrets, even at the most verbose level', async () => {
  const { app, enter, get, post, log } = await openHotel({ logLevel: 'trace' })
  const headers = enter(1)
  await post('/user/json-login', { username: 'ann', password: 'right password' }, headers)
  await post('/user/json-login', { username: 'password as name', password: 'right password' })
  await post('/user/json-login', { username: 'ann', password: 'wrong password' })
  await post('/user/changePassword', { userID: 1, oldPWD: 'right password', newPWD: 'a new password' }, headers)
  await post('/user/changeEmail', { userID: 2, email: 'a@b.example' }, headers)
  await get('/user/newPassword?token=secret-in-query', headers)
  app.db.run('DROP TABLE staleNames')
  await get('/user.json?secret-in-query', headers)

  await app.listen()
  const socket = connect((app.server.address() as AddressInfo).port)
  socket.end(`GET / HTTP/1.1\r\nX-Si: ${headers['x-si']}\r\nbroken\r\n\r\n`)
  await text(socket)

  const all = log.join('')
  expect(all).toContain('GET /user/newPassword 410')
  expect(all).toContain('no such table')
  expect(all).toContain('client error')
  expect(all.match(/{[^{}]*A sign-in failed/g)).toEqual([
    expect.not.stringContaining('"userID"'),
    expect.stringContaining('"userID":1'),
  ])
  expect(all).toMatch(/"userID":1,"byUserID":1,"msg":"A password was changed/)
  expect(all).toMatch(/"userID":1,"address":"127.0.0.1","msg":"POST .user.changeEmail was refused/)
  const rawPacket = JSON.stringify([...Buffer.from(headers['x-si'])]).slice(1, -1)
  for (const secret of [
    ...Object.values(headers),
    'right password',
    'password as name',
    'a new password',
    'secret-in-query',
    rawPacket,
  ]) {
    expect(all).not.toContain(secret)
  }
})
