import type { FastifyInstance } from 'fastify'
import { boardArranging } from './editing.ts'
import { boardExchange } from './exchange.ts'
import { boardReading } from './reading.ts'

/** Routes for the dashboards, which users arrange for themselves. */
export function dashboard(app: FastifyInstance) {
  for (const routes of [boardReading, boardArranging, boardExchange]) routes(app)
}
