import type { FastifyInstance, FastifyReply } from 'fastify'
import { finished } from 'node:stream'
import { setImmediate } from 'node:timers/promises'
import { inTurns, served } from '../aside/turns.ts'

/**
 * Lets so many answers of one person be under way: until they are there, or their connection gone. Those that nobody reads
 * would fill the memory.
 */
export function fewAnswers(most: number) {
  const underWay = inTurns(Infinity, most)
  return (reply: FastifyReply, userID: number) =>
    new Promise<void>(begin => {
      const end = new Promise(over => finished(reply.raw, over))
      void underWay(() => (begin(), end), userID)
    })
}

/** A browser asks for as many at once. What she sends beyond that waits on its way. */
const most = 6

/** Whoever sends many requests at once waits for them herself: between two of hers others have their answers. */
export function takeTurns(app: FastifyInstance) {
  const turn = fewAnswers(most)
  const between = inTurns(Infinity, 1)

  app.addHook('onRequest', async ({ session }, reply) => {
    if (session) await turn(reply, session.userID)
  })
  app.addHook('preValidation', async ({ session }) => {
    if (session) await between(() => setImmediate(), session.userID)
  })
  app.addHook('preValidation', (request, _reply, done) => served.run(request, done))
}
