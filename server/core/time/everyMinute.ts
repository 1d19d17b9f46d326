import type { FastifyInstance } from 'fastify'
import { isWriteError } from '../data/isWriteError.ts'
import { secondsPerMinute } from './time.ts'

/** Runs a scheduled job every minute, and at the start, to catch up after a downtime. Errors are logged. */
export function everyMinute(app: FastifyInstance, jobName: string, job: () => void) {
  const tick = () => {
    try {
      job()
    } catch (err) {
      const reason = isWriteError(err) ? `: nothing can be written to ${app.settings.dataDir}` : ''
      app.log.error({ err }, `${jobName} failed${reason}`)
    }
  }
  const timer = setInterval(tick, secondsPerMinute * 1000)
  timer.unref()
  app.addHook('onReady', async () => tick())
  app.addHook('onClose', async () => clearInterval(timer))
}
