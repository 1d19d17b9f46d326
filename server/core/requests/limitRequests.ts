import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { setImmediate } from 'node:timers/promises'
import { createFairQueue, currentRequest } from '../concurrency/fairQueue.ts'

/**
 * Limits the responses in progress per user, since responses that nobody reads would fill the memory. Each one counts
 * until it is sent or its connection is closed.
 */
export function createResponseLimit(maxPerUser: number) {
  const responses = createFairQueue(Infinity, maxPerUser)
  return (reply: FastifyReply, userID: number) =>
    new Promise<void>(start => {
      const { raw } = reply
      const end = new Promise<void>(closed => void (raw.closed ? closed() : raw.once('close', closed)))
      void responses(() => (start(), end), userID)
    })
}

/**
 * Maximum number of responses in progress per user: as many as a browser requests in parallel. Further requests wait.
 */
const maxResponses = 6

/**
 * How long a client may send nothing in the middle of a request. A phone that loses its network doesn't close its
 * connections, which would keep their slots.
 */
const maxSilenceMs = 20_000

const requestQueue = createFairQueue(Infinity, 1)

/**
 * Starts one request per user or IP address at a time, and lets the event loop run in between. So a burst delays only
 * its sender. The first request starts immediately; otherwise it would wait for long jobs of others.
 */
export const waitForTurn = ({ session, ip }: FastifyRequest) =>
  new Promise<void>(start => void requestQueue(() => (start(), setImmediate()), session?.userID ?? ip))

export function limitRequests(app: FastifyInstance) {
  const takeSlot = createResponseLimit(maxResponses)
  // Uploads take minutes on a slow connection, and the user goes on working meanwhile. So they have their own slots.
  const takeUploadSlot = createResponseLimit(maxResponses)

  app.addHook('onRequest', async ({ session, headers }, reply) => {
    const isUpload = headers['content-type']?.startsWith('multipart/')
    if (session) await (isUpload ? takeUploadSlot : takeSlot)(reply, session.userID)
  })
  // The timeout only applies while the body is being received. After that, the route may take longer.
  app.addHook('preParsing', async ({ raw }) => {
    if (raw.complete !== false) return
    raw.setTimeout(maxSilenceMs)
    raw.once('end', () => raw.setTimeout(app.server.timeout))
  })
  app.addHook('preValidation', (request, _reply, done) => currentRequest.run(request, done))
  app.addHook('preValidation', waitForTurn)
}
