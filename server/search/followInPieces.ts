import type { FastifyInstance } from 'fastify'
import { setImmediate } from 'node:timers/promises'
import { followChanges } from './searchIndex.ts'

/**
 * Keeps the search up to date. A new name for a type or a place changes hundreds of entries at once: the index learns them
 * a few at a time, and in between others have their answers.
 */
export function followInPieces(app: FastifyInstance) {
  const { db } = app
  let isAtIt = false
  let isOver = false

  async function goOn() {
    if (isAtIt) return
    isAtIt = true
    try {
      do await setImmediate()
      while (!isOver && followChanges(db))
    } catch (err) {
      // It is tried again with the next change.
      app.log.error({ err }, 'Following changes in the search failed')
    } finally {
      isAtIt = false
    }
  }
  db.beforeCommit = () => {
    if (followChanges(db)) void goOn()
  }
  // What a stopped server had still to learn.
  app.addHook('onReady', async () => void goOn())
  app.addHook('preClose', async () => void (isOver = true))
}
