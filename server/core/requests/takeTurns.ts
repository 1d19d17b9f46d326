import type { FastifyInstance } from 'fastify'
import { finished } from 'node:stream'
import { setImmediate } from 'node:timers/promises'
import { inTurns, served } from '../aside/turns.ts'

/** A browser asks for as many at once. What goes beyond would only fill the memory, as would answers that nobody reads. */
const most = 6

/** Whoever sends many requests at once waits for them herself: between two of hers others have their answers. */
export function takeTurns(app: FastifyInstance) {
  const underWay = inTurns(Infinity, most)
  const between = inTurns(Infinity, 1)

  app.addHook('onRequest', async ({ session }, reply) => {
    if (!session) return
    // Until the answer is there, or the connection gone. What she sends waits on its way meanwhile.
    await new Promise<void>(begin => {
      const end = new Promise(over => finished(reply.raw, over))
      void underWay(() => (begin(), end), session.userID)
    })
  })
  app.addHook('preValidation', async ({ session }) => {
    if (session) await between(() => setImmediate(), session.userID)
  })
  app.addHook('preValidation', (request, _reply, done) => served.run(request, done))
}
