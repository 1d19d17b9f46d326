import type { FastifyInstance } from 'fastify'
import type { Writable } from 'node:stream'

/**
 * Sessions, tokens and passwords travel in headers, queries and bodies, so the log knows none of these:
 * of a request it gets the method and the path, of an error its own words.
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
