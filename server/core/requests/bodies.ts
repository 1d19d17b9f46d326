import type { FastifyInstance } from 'fastify'
import { Refusal } from './refusal.ts'

/** No form comes near it. Much deeper, whoever walks through the value runs out of stack. */
const deepest = 40

function complaintAbout(value: unknown, depth = 0): string | undefined {
  if (typeof value !== 'object' || value === null) return undefined
  if (depth === deepest) return 'This is nested too deeply'
  // It could not be turned into a text or a number, not even to say that it is none.
  if (Object.hasOwn(value, 'toString') || Object.hasOwn(value, 'valueOf'))
    return 'A field has a name that is not allowed'
  for (const inner of Object.values(value)) {
    const complaint = complaintAbout(inner, depth + 1)
    if (complaint) return complaint
  }
}

/** Strangers fill in small forms. Nobody knows how many of them are the same one. */
const mostOfStrangers = 100_000

/** JSON that no schema would think of. */
export function checkBodies(app: FastifyInstance) {
  app.addHook('onRoute', route => {
    if (route.config?.isPublic) route.bodyLimit ??= mostOfStrangers
  })
  app.addHook('preValidation', async ({ body }) => {
    const complaint = complaintAbout(body)
    if (complaint) throw new Refusal(400, complaint)
  })
}
