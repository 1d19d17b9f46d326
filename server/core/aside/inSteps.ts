import type { FastifyInstance } from 'fastify'
import { setImmediate } from 'node:timers/promises'

/**
 * Work that nobody waits for: `step` is called until it has nothing more to do or the server ends, and in between others
 * have their answers. Gives what sets it going; after a failure the next one who does so tries again.
 */
export function inSteps(app: FastifyInstance, what: string, step: () => boolean) {
  let isAtIt = false
  let isOver = false
  app.addHook('preClose', async () => void (isOver = true))

  return async () => {
    if (isAtIt) return
    isAtIt = true
    try {
      do await setImmediate()
      while (!isOver && step())
    } catch (err) {
      app.log.error({ err }, `${what} failed`)
    } finally {
      isAtIt = false
    }
  }
}

/** The next step in one of these places. Where it fails, the others go on: it is told once they have nothing more to do. */
export function nextStep<Place>(places: Place[], step: (place: Place) => boolean): boolean {
  const failures: unknown[] = []
  const isTaken = places.some(place => {
    try {
      return step(place)
    } catch (err) {
      failures.push(err)
      return false
    }
  })
  if (!isTaken && failures.length) throw failures[0]
  return isTaken
}
