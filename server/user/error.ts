import type { ErrorReport } from '../../api/account/session.ts'
import type { FastifyInstance } from 'fastify'
import { keepFeedback } from '../core/requests/feedback.ts'
import { record, text } from '../core/requests/schemas.ts'

const report = record<ErrorReport>(
  { text: text(1000), info: {} },
  { description: text(10_000), hash: text(200), level: { type: 'number' } },
)

export function error(app: FastifyInstance) {
  app.post('/error/post', { config: { isPublic: true }, schema: { body: report } }, request => {
    keepFeedback(request, 'error', request.body)
    return { success: true }
  })
}
