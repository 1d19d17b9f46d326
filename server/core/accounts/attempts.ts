import { HttpError } from '../httpError.ts'
import { secondsPerMinute, unixNow } from '../time/time.ts'

export type Wait = (milliseconds: number) => Promise<unknown>

const tooManyAttempts = () => new HttpError(429, 'Too many attempts. Please wait a moment.')

interface AttemptQueue {
  failures: number
  /** When `failures` was last updated, in unix seconds. */
  time: number
  queued: number
  /** Resolves when the last queued attempt has finished. */
  lastAttempt: Promise<unknown>
}

/**
 * Rate limit for passwords and PINs: the attempts of one source run one after another, each delayed by the failures
 * before it. The first `freeFailures` cost nothing, then the delay doubles up to `maxDelayMs`. One failure a minute is
 * forgiven. At most `maxQueued` attempts of a source can wait.
 */
export function createAttempts(rule: { freeFailures: number; maxDelayMs: number; maxQueued: number }, wait: Wait) {
  const queues = new Map<string, AttemptQueue>()

  function queueOf(source: string): AttemptQueue {
    const now = unixNow()
    const queue = queues.get(source) ?? { failures: 0, time: now, queued: 0, lastAttempt: Promise.resolve() }
    queue.failures = Math.max(0, queue.failures - (now - queue.time) / secondsPerMinute)
    queue.time = now
    // Limit the memory: if an attacker uses a new source for every attempt, the oldest queues are dropped. So move this
    // one to the end.
    queues.delete(source)
    queues.set(source, queue)
    if (queues.size > 10_000) queues.delete(queues.keys().next().value!)
    return queue
  }

  return {
    async attempt(source: string, check: () => Promise<boolean>): Promise<boolean> {
      const queue = queueOf(source)
      if (queue.queued >= rule.maxQueued) throw tooManyAttempts()
      queue.queued++
      const result = queue.lastAttempt.then(async () => {
        const excessFailures = Math.ceil(queue.failures) - rule.freeFailures
        if (excessFailures >= 0) await wait(Math.min(rule.maxDelayMs, 250 * 2 ** excessFailures))
        const succeeded = await check()
        // Five failures above `freeFailures` already reach the longest delay. Counting on would only take longer to
        // forgive.
        if (!succeeded) queue.failures = Math.min(queue.failures + 1, rule.freeFailures + 5)
        return succeeded
      })
      queue.lastAttempt = result.then(
        () => queue.queued--,
        () => queue.queued--,
      )
      return result
    },
    forget: (source: string) => queues.delete(source),
  }
}
