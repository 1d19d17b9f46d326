import { once } from 'node:events'
import { get } from 'node:http'
import { createServer, type AddressInfo, type Socket } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { fetchPublicUrl, statusOf } from './outboundHttp.ts'

test('reaches no address in the own network, however it is written', async () => {
  let callers = 0
  const inside = createServer(() => callers++).listen(0)
  onTestFinished(() => void inside.close())
  const { port } = inside.address() as AddressInfo
  for (const host of [
    '127.0.0.1',
    'localhost',
    '2130706433',
    '0x7f.1',
    '0.0.0.0',
    '[::1]',
    '[::ffff:127.0.0.1]',
    '[::]',
  ]) {
    await expect(fetchPublicUrl(`http://${host}:${port}/`, 100), host).rejects.toThrow()
  }
  for (const address of [
    'file:///etc/passwd',
    'ftp://example.org/',
    'http://10.0.0.1/',
    'http://169.254.169.254/latest',
  ]) {
    await expect(fetchPublicUrl(address, 100), address).rejects.toThrow('Not outside')
  }
  expect(callers).toBe(0)
})

test.each<[string, (socket: Socket) => unknown, number | string]>([
  ['responds without a body', socket => socket.write('HTTP/1.1 201 Created\r\nContent-Length: 0\r\n\r\n'), 201],
  [
    'sends an endless body',
    socket => {
      socket.write('HTTP/1.1 200 OK\r\n\r\n')
      const more = () => void (socket.destroyed || socket.write('x'.repeat(100_000), more))
      more()
    },
    200,
  ],
  ['breaks off', socket => socket.end('HTTP/1.1 410 Gone\r\nContent-Length: 9\r\n\r\nabc'), 410],
  [
    'switches protocols',
    socket => socket.write('HTTP/1.1 101 Go\r\nUpgrade: x\r\nConnection: Upgrade\r\n\r\n'),
    'No answer',
  ],
  ['hangs up', socket => socket.end(), 'hang up'],
  ['stays silent', () => undefined, 'aborted'],
])('the request ends immediately if a server %s', async (_, answer, expected) => {
  const server = createServer(socket => socket.on('error', () => {}).once('data', () => answer(socket)))
  onTestFinished(() => void server.close())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const sent = get({
    port: (server.address() as AddressInfo).port,
    signal: AbortSignal.timeout(expected === 'aborted' ? 500 : 30_000),
  })
  const ended = once(sent, 'close').catch(() => undefined)
  const status = statusOf(sent)
  if (typeof expected === 'number') expect(await status).toBe(expected)
  else await expect(status).rejects.toThrow(expected)
  await ended
})
