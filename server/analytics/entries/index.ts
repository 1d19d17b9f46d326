import type { FastifyInstance } from 'fastify'
import { overTime } from './overTime.ts'

/** The charts of tasks, repairs, guest requests and tools. */
export function entryCharts(app: FastifyInstance) {
  overTime(app)
}
