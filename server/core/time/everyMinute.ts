import type { FastifyInstance } from 'fastify'
import { cannotWrite } from '../data/cannotWrite.ts'
import { minute } from './time.ts'

/** Looks after what comes with time, whether anybody looks or not. A server that slept catches up at its start. */
export function everyMinute(app: FastifyInstance, what: string, look: () => void) {
  const tick = () => {
    try {
      look()
    } catch (err) {
      const reason = cannotWrite(err) ? `: nothing can be written to ${app.settings.dataDir}` : ''
      app.log.error({ err }, `${what} failed${reason}`)
    }
  }
  const timer = setInterval(tick, minute * 1000)
  timer.unref()
  app.addHook('onReady', async () => tick())
  app.addHook('onClose', async () => clearInterval(timer))
}
