import type { FastifyInstance } from 'fastify'
import { minibarChargeRoutes } from './charging.ts'
import { minibarConfigurationRoutes } from './configuration.ts'
import { minibarReportRoutes } from './reports.ts'

export function minibars(app: FastifyInstance) {
  minibarChargeRoutes(app)
  minibarConfigurationRoutes(app)
  minibarReportRoutes(app)
}
