import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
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
      const { raw } = reply
      const end = new Promise<void>(over => void (raw.closed ? over() : raw.once('close', over)))
      void underWay(() => (begin(), end), userID)
    })
}

/** A browser asks for as many at once. What she sends beyond that waits on its way. */
const most = 6

/** A phone that has lost its network takes no leave, and would keep its places. In milliseconds. */
const longestSilence = 20_000

const between = inTurns(Infinity, 1)

/**
 * Whoever sends many requests at once waits for them herself, also a stranger: between two of hers others have their
 * answers. The first begins without waiting, or it would stand behind the long work of others.
 */
export const herTurn = ({ session, ip }: FastifyRequest) =>
  new Promise<void>(begin => void between(() => (begin(), setImmediate()), session?.userID ?? ip))

export function takeTurns(app: FastifyInstance) {
  const turn = fewAnswers(most)
  // On a weak line they take minutes, and she works on meanwhile.
  const uploading = fewAnswers(most)

  app.addHook('onRequest', async ({ session, headers }, reply) => {
    const isUpload = headers['content-type']?.startsWith('multipart/')
    if (session) await (isUpload ? uploading : turn)(reply, session.userID)
  })
  // Only while something should come: afterwards the server may be at work for longer.
  app.addHook('preParsing', async ({ raw }) => {
    if (raw.complete !== false) return
    raw.setTimeout(longestSilence)
    raw.once('end', () => raw.setTimeout(app.server.timeout))
  })
  app.addHook('preValidation', (request, _reply, done) => served.run(request, done))
  app.addHook('preValidation', herTurn)
}
