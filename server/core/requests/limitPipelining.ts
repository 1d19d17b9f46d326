import type { FastifyInstance } from 'fastify'
import type { Socket } from 'node:net'

/**
 * Maximum number of requests that a client may send on a connection before it gets a response (pipelining). Browsers
 * send one at a time; only iPhones may send some ahead.
 */
const maxPipelined = 20

/**
 * Closes a connection without processing the rest of its requests. Just destroying the socket isn't enough: Node.js
 * would still parse the thousands of requests it has already read, and block the event loop.
 */
function closeConnection(socket: Socket) {
  const { parser } = socket as Socket & { parser?: { onIncoming: () => number } }
  // The return value 2 tells Node.js that the rest of the data isn't HTTP, so it stops parsing.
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
