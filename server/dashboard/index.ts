import type { FastifyInstance } from 'fastify'
import { boardArranging } from './arranging.ts'
import { boardExchange } from './exchange.ts'
import { boardReading } from './reading.ts'

/** Boards that people put together for themselves. */
export function dashboard(app: FastifyInstance) {
  for (const routes of [boardReading, boardArranging, boardExchange]) routes(app)
}
