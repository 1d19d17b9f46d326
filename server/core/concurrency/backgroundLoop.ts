import type { FastifyInstance } from 'fastify'
import { setImmediate } from 'node:timers/promises'

/**
 * Creates a background loop: it calls `step` until that returns false or the server stops, and lets the event loop run
 * in between. Returns a function that starts the loop. If a step throws, the next call starts it again.
 */
export function createBackgroundLoop(app: FastifyInstance, jobName: string, step: () => boolean) {
  let isRunning = false
  let isStopping = false
  app.addHook('preClose', async () => void (isStopping = true))

  return async () => {
    if (isRunning) return
    isRunning = true
    try {
      do await setImmediate()
      while (!isStopping && step())
    } catch (err) {
      app.log.error({ err }, `${jobName} failed`)
    } finally {
      isRunning = false
    }
  }
}

/**
 * Calls `step` for one place after another, until one of them had something to do. If a place fails, the others still
 * get their turn, and the error is thrown when they have nothing left to do.
 */
export function runNextStep<Place>(places: Place[], step: (place: Place) => boolean): boolean {
  const errors: unknown[] = []
  const hasRun = places.some(place => {
    try {
      return step(place)
    } catch (err) {
      errors.push(err)
      return false
    }
  })
  if (!hasRun && errors.length) throw errors[0]
  return hasRun
}
