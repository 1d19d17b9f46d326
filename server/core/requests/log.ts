import type { FastifyInstance } from 'fastify'
import type { Writable } from 'node:stream'

/**
 * Headers, queries and bodies contain session IDs, tokens and passwords. So the log only gets the method and path of a
 * request, and the message and stack of an error.
 */
export const logging = (level: string, stream?: Writable) => ({
  level,
  base: undefined,
  ...(stream && { stream }),
  serializers: {
    req: () => ({}),
    res: () => ({}),
    err: ({ name, message, stack = '' }: Error) => ({ type: name, message, stack }),
  },
})

export function logRequests(app: FastifyInstance) {
  app.addHook('onResponse', async (request, reply) => {
    const path = request.url.replace(/[?#].*/s, '').slice(0, 200)
    request.log.info(`${request.method} ${path} ${reply.statusCode} ${Math.round(reply.elapsedTime)} ms`)
  })
}
