import type { FastifyInstance } from 'fastify'
import { checklistRoutes } from '../../checklists/routes.ts'
import { guestChatRoutes } from './chat.ts'
import { handoverChecklists } from './checklist.ts'
import { partnerRoutes } from './partners.ts'

/** Registers the routes that only handovers have: for checklists, partners, and chats with guests. */
export function handoverParts(app: FastifyInstance) {
  checklistRoutes(app, handoverChecklists)
  partnerRoutes(app)
  guestChatRoutes(app)
}
