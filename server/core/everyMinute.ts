import type { FastifyInstance } from 'fastify'
import { minute } from './time.ts'

/** Looks after what comes with time, whether anybody looks or not. A server that slept catches up at its start. */
export function everyMinute(app: FastifyInstance, what: string, look: () => void) {
  const tick = () => {
    try {
      look()
    } catch (err) {
      app.log.error({ err }, `${what} failed`)
    }
  }
  const timer = setInterval(tick, minute * 1000)
  timer.unref()
  app.addHook('onReady', async () => tick())
  app.addHook('onClose', async () => clearInterval(timer))
}
