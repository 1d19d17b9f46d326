import type { FastifyInstance } from 'fastify'
import type { Socket } from 'node:net'

/**
 * Browsers wait for a response before they reuse its connection. Only iPhones may send some requests ahead
 * (pipelining).
 */
const maxPipelined = 20

/**
 * Closes a connection. Just destroying the socket isn't enough: Node.js would still parse the thousands of requests
 * that it has already read, and block the event loop.
 */
function closeConnection(socket: Socket) {
  const { parser } = socket as Socket & { parser?: { onIncoming: () => number } }
  // 2 means that what follows isn't HTTP.
  if (parser) parser.onIncoming = () => 2
  socket.destroy()
}

/** Limits pipelining: each request costs something on arrival, and its response waits for all those before it. */
export function limitPipelining(app: FastifyInstance) {
  const pending = new WeakMap<Socket, number>()
  app.addHook('onRequest', ({ raw: { socket } }, reply, done) => {
    const count = pending.get(socket) ?? 0
    if (count === maxPipelined) return closeConnection(socket)
    pending.set(socket, count + 1)
    reply.raw.once('close', () => pending.set(socket, pending.get(socket)! - 1))
    done()
  })
}
