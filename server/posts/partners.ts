import type { FastifyInstance } from 'fastify'

export function partners(app: FastifyInstance) {
  // This server is connected to no outside systems.
  app.get('/api/partner', () => ({ success: true, partners: [] }))
}
