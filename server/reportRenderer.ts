import type { FastifyInstance } from 'fastify'
import { maxReportsInProgress } from './analytics/reports/runs.ts'
import { NoAccessError } from './analytics/reports/explainError.ts'
import { createWorkerPool } from './core/concurrency/workerPool.ts'
import { publicBaseUrl } from './core/requests/address.ts'
import { HttpError } from './core/httpError.ts'

/** Renders reports in worker threads: many are due at the same time in the morning. */
export function createReportRenderer(app: FastifyInstance): FastifyInstance['makeReport'] {
  const runInWorker = createWorkerPool<typeof import('./reportWorker.ts')>(
    new URL('reportWorker.ts', import.meta.url),
    maxReportsInProgress,
  )
  return async (run, schedule) => {
    const settings = { ...app.settings, publicUrl: publicBaseUrl(app) }
    const { made, refused } = await runInWorker(thread => thread.make(settings, run, schedule), schedule.createrID)
    if (made) return made
    throw refused.isOver ? new NoAccessError(refused.reason) : new HttpError(400, refused.reason)
  }
}
