import type { FastifyRequest, RouteShorthandOptions } from 'fastify'
import { sessionOf } from '../../core/requests/access.ts'
import { Refusal } from '../../core/requests/refusal.ts'

/** The app sends the files of a form one after the other. */
const most = 5
const underWay = new Map<number, Set<FastifyRequest>>()

/** For routes that take files: one person's leave the others a part of the line, the memory and the disk. */
export const fewAtOnce: RouteShorthandOptions = {
  onRequest: async (request, reply) => {
    const { userID } = sessionOf(request)
    const own = underWay.get(userID) ?? new Set()
    if (own.size >= most) throw new Refusal(429, 'Please wait until your other files are there.')
    underWay.set(userID, own.add(request))
    // Comes also where the connection has ended before there was an answer.
    reply.raw.once('close', () => {
      own.delete(request)
      if (!own.size) underWay.delete(userID)
    })
  },
}
