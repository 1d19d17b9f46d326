import type { FastifyInstance } from 'fastify'
import { administratorRoutes } from './administrators.ts'
import { connectionRoutes } from './connections.ts'
import { deviceApprovalRoutes } from './devices.ts'
import { deactivationRoutes } from './deactivation.ts'
import { roleRoutes } from './roles.ts'
import { securityRoutes } from './security.ts'

export function admin(app: FastifyInstance) {
  for (const routes of [
    administratorRoutes,
    connectionRoutes,
    deviceApprovalRoutes,
    deactivationRoutes,
    roleRoutes,
    securityRoutes,
  ])
    app.register(routes)
}
