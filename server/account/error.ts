import type { ErrorReport } from '../../api/account/session.ts'
import type { FastifyInstance } from 'fastify'
import { storeFeedback } from '../core/requests/feedback.ts'
import { objectSchema, stringSchema } from '../core/requests/schemas.ts'

const report = objectSchema<ErrorReport>(
  { text: stringSchema(1000), info: {} },
  { description: stringSchema(10_000), hash: stringSchema(200), level: { type: 'number' } },
)

export function errorReportRoutes(app: FastifyInstance) {
  app.post('/error/post', { config: { isPublic: true }, schema: { body: report } }, request => {
    storeFeedback(request, 'error', request.body)
    return { success: true }
  })
}
