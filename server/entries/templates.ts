import type { FastifyInstance } from 'fastify'

export function templates(app: FastifyInstance) {
  // Nothing can be kept as a draft yet.
  app.get('/templates/drafts.json', () => ({ success: true, drafts: {} }))
}
