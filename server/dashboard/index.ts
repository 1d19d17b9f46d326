import type { Answer } from '../../api/common.ts'
import type { FastifyInstance } from 'fastify'

/** Boards that people put together for themselves. */
export function dashboard(app: FastifyInstance) {
  // A board can name the stream that the start page opens with. Nobody has a board yet.
  app.get('/dashboard/getDashboardMobile', (): Answer => ({ success: true }))
}
