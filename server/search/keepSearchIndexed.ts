import type { FastifyInstance } from 'fastify'
import { createBackgroundLoop } from '../core/concurrency/backgroundLoop.ts'
import { updateSearchIndex } from './searchIndex.ts'

/** Keeps the search index up to date, in batches: renaming a type or a location changes hundreds of entries at once. */
export function keepSearchIndexed(app: FastifyInstance) {
  const { db } = app
  const continueIndexing = createBackgroundLoop(app, 'Updating the search index', () => updateSearchIndex(db))
  db.beforeCommit = () => {
    if (updateSearchIndex(db)) void continueIndexing()
  }
  // Continue indexing what was pending when the server was stopped.
  app.addHook('onReady', async () => void continueIndexing())
}
