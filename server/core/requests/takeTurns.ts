import type { FastifyInstance } from 'fastify'
import { setImmediate } from 'node:timers/promises'

/** Whoever sends many requests at once waits for them herself: between two of hers others have their answers. */
export function takeTurns(app: FastifyInstance) {
  const lines = new Map<number, Promise<void>>()
  app.addHook('preValidation', async ({ session }) => {
    if (!session) return
    const { userID } = session
    const before = lines.get(userID)
    const turn: Promise<void> = (before ?? Promise.resolve())
      .then(() => setImmediate())
      .then(() => {
        if (lines.get(userID) === turn) lines.delete(userID)
      })
    lines.set(userID, turn)
    await before
  })
}
