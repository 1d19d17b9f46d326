import type { FastifyInstance } from 'fastify'
import { minibarCharging } from './charging.ts'
import { minibarConfiguration } from './configuration.ts'
import { minibarReports } from './reports.ts'

export function minibars(app: FastifyInstance) {
  minibarCharging(app)
  minibarConfiguration(app)
  minibarReports(app)
}
