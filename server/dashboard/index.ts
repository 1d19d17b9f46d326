import type { FastifyInstance } from 'fastify'
import { boardEditRoutes } from './editing.ts'
import { boardExchangeRoutes } from './exchange.ts'
import { boardReadRoutes } from './reading.ts'

/** Routes for the dashboards, which users arrange for themselves. */
export function dashboard(app: FastifyInstance) {
  for (const routes of [boardReadRoutes, boardEditRoutes, boardExchangeRoutes]) routes(app)
}
