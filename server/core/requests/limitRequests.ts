import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { setImmediate } from 'node:timers/promises'
import { createFairQueue, currentRequest } from '../concurrency/fairQueue.ts'

/**
 * Limits the responses in progress per user, since responses that nobody reads would fill the memory. Each one counts
 * until it is sent or its connection is closed.
 */
export function createResponseLimit(maxPerUser: number) {
  const responseQueue = createFairQueue(Infinity, maxPerUser)
  /** Resolves as soon as the user has a free slot, and occupies it until this response is closed. */
  return (reply: FastifyReply, userID: number) =>
    new Promise<void>(resolve => {
      const closed = waitUntilClosed(reply)
      void responseQueue(() => {
        resolve()
        return closed
      }, userID)
    })
}

const waitUntilClosed = ({ raw }: FastifyReply) =>
  new Promise<void>(resolve => {
    if (raw.closed) resolve()
    else raw.once('close', resolve)
  })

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
  new Promise<void>(resolve => {
    void requestQueue(() => {
      resolve()
      return setImmediate()
    }, session?.userID ?? ip)
  })

export function limitRequests(app: FastifyInstance) {
  const takeSlot = createResponseLimit(maxResponses)
  // Uploads take minutes on a slow connection, and the user goes on working meanwhile. So they have their own slots.
  const takeUploadSlot = createResponseLimit(maxResponses)

  app.addHook('onRequest', async ({ session, headers }, reply) => {
    if (!session) return
    const isUpload = headers['content-type']?.startsWith('multipart/')
    if (isUpload) await takeUploadSlot(reply, session.userID)
    else await takeSlot(reply, session.userID)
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
