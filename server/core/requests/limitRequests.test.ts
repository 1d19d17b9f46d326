import type { FastifyInstance, FastifyReply } from 'fastify'
import { once } from 'node:events'
import { IncomingMessage, ServerResponse } from 'node:http'
import { connect, Socket } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'
import { yieldToEventLoop } from '../concurrency/yieldToEventLoop.ts'
import { listeningUrl } from './address.ts'
import { createResponseLimit } from './limitRequests.ts'

test('many requests of one user do not delay the others', async () => {
  const { enter, get } = await openHotel()
  const [ann, ben] = [enter(1), enter(2)]
  const answered: string[] = []
  const ask = async (name: string, headers: typeof ann) => {
    expect((await get('/analytics/areas.json', headers)).statusCode).toBe(200)
    answered.push(name)
  }
  await Promise.all([...Array.from({ length: 30 }, () => ask('ann', ann)), ask('ben', ben)])
  expect(answered.indexOf('ben')).toBeLessThan(15)
})

/** Sends a text on a connection of its own, and doesn't read the response. */
async function write(app: FastifyInstance, text: string) {
  const socket = connect(Number(new URL(listeningUrl(app)).port), '127.0.0.1').pause()
  onTestFinished(() => void socket.destroy())
  await new Promise(sent => socket.write(text, sent))
  return socket
}

test("stalled uploads do not block the user's other requests", async () => {
  const { app, enter, get } = await openHotel()
  await app.listen({ port: 0 })
  const ann = enter(1)
  const lines = ['POST /tasks/attachement/add HTTP/1.1', 'Host: a', 'Content-Type: multipart/form-data; boundary=x']
  const headers = Object.entries({ ...ann, 'content-length': 1000 }).map(header => header.join(': '))
  const upload = [...lines, ...headers, '', '--x'].join('\r\n')
  let started = 0
  app.server.on('request', () => started++)
  for (let count = 0; count < 7; count++) await write(app, upload)
  await expect.poll(() => started).toBe(7)
  expect((await get('/analytics/areas.json', ann)).statusCode).toBe(200)
})

test('a response that was aborted while it was queued frees its slot', { timeout: 5000 }, async () => {
  const raw = new ServerResponse(new IncomingMessage(new Socket()))
  await once(raw.destroy(), 'close')
  const turn = createResponseLimit(1)
  for (let count = 0; count < 2; count++) await turn({ raw } as FastifyReply, 1)
})

test('a connection that pipelines thousands of requests is closed before they are served', async () => {
  const { app } = await openHotel()
  await app.listen({ port: 0 })
  let started = 0
  app.server.on('request', () => started++)
  const socket = await write(app, 'GET / HTTP/1.1\r\nHost: a\r\n\r\n'.repeat(2000))
  socket.on('error', () => {}).resume()
  await once(socket, 'close')
  expect(started).toBeLessThan(30)
})

test('only one chunk of all long work runs in each round of the event loop', async () => {
  let round = 0
  let next = setImmediate(function count() {
    round++
    next = setImmediate(count)
  })
  const rounds: number[] = []
  const work = async () => {
    for (let chunk = 0; chunk < 3; chunk++) {
      await yieldToEventLoop()
      rounds.push(round)
    }
  }
  await Promise.all(Array.from({ length: 5 }, work))
  clearImmediate(next)
  expect(new Set(rounds).size).toBe(15)
})
