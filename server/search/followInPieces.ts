import type { FastifyInstance } from 'fastify'
import { inSteps } from '../core/aside/inSteps.ts'
import { followChanges } from './searchIndex.ts'

/**
 * Keeps the search up to date. A new name for a type or a place changes hundreds of entries at once: the index learns them
 * a few at a time.
 */
export function followInPieces(app: FastifyInstance) {
  const { db } = app
  const goOn = inSteps(app, 'Following changes in the search', () => followChanges(db))
  db.beforeCommit = () => {
    if (followChanges(db)) void goOn()
  }
  // What a stopped server had still to learn.
  app.addHook('onReady', async () => void goOn())
}
