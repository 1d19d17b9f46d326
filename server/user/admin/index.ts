import type { FastifyInstance } from 'fastify'
import { administrators } from './administrators.ts'
import { connections } from './connections.ts'
import { devices } from './devices.ts'
import { leaving } from './deactivation.ts'
import { roles } from './roles.ts'
import { security } from './security.ts'

export function admin(app: FastifyInstance) {
  for (const routes of [administrators, connections, devices, leaving, roles, security]) app.register(routes)
}
