import type { FastifyInstance } from 'fastify'
import { atOnce } from './analytics/reports/runs.ts'
import { NotHers } from './analytics/reports/whyNot.ts'
import { inThreads } from './core/aside/inThreads.ts'
import { publicAddress } from './core/requests/address.ts'
import { Refusal } from './core/refusal.ts'

/** Renders reports in worker threads: many are due at the same time in the morning. */
export function reportDesk(app: FastifyInstance): FastifyInstance['makeReport'] {
  const runInWorker = inThreads<typeof import('./reportThread.ts')>(new URL('reportThread.ts', import.meta.url), atOnce)
  return async (run, schedule) => {
    const settings = { ...app.settings, publicUrl: publicAddress(app) }
    const { made, refused } = await runInWorker(thread => thread.make(settings, run, schedule), schedule.createrID)
    if (made) return made
    throw refused.isOver ? new NotHers(refused.reason) : new Refusal(400, refused.reason)
  }
}
