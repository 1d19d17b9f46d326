import type { FastifyInstance } from 'fastify'
import { statistics } from './statistics.ts'

/** What hotels are measured by. */
export function analytics(app: FastifyInstance) {
  statistics(app)
}
