import type { FastifyInstance } from 'fastify'
import type { Socket } from 'node:net'

/** Browsers wait for an answer before they use its connection again; iPhones may send some requests ahead. */
const mostAhead = 20

/** Node.js would still take apart all that it has read: thousands of requests, while everybody else waits. */
function leave(socket: Socket) {
  const { parser } = socket as Socket & { parser?: { onIncoming: () => number } }
  // Its word for "what follows isn't HTTP".
  if (parser) parser.onIncoming = () => 2
  socket.destroy()
}

/** Each request costs something as soon as it comes, and its answer waits for all those ahead of it on the connection. */
export function fewAhead(app: FastifyInstance) {
  const ahead = new WeakMap<Socket, number>()
  app.addHook('onRequest', ({ raw: { socket } }, reply, done) => {
    const count = ahead.get(socket) ?? 0
    if (count === mostAhead) return leave(socket)
    ahead.set(socket, count + 1)
    reply.raw.once('close', () => ahead.set(socket, ahead.get(socket)! - 1))
    done()
  })
}
