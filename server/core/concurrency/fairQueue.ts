import type { FastifyRequest } from 'fastify'
import { AsyncLocalStorage } from 'node:async_hooks'
import { HttpError } from '../httpError.ts'

type QueueKey = string | number

/** The request that is being served, available in all code that runs for it. Undefined in scheduled jobs. */
export const currentRequest = new AsyncLocalStorage<FastifyRequest>()

function currentKey(): QueueKey {
  const request = currentRequest.getStore()
  return request?.session?.userID ?? request?.ip ?? ''
}

/** Throws if the client has disconnected. Call this before expensive work whose result only this client needs. */
export function requireConnectedClient() {
  if (currentRequest.getStore()?.socket.destroyed) throw new HttpError(400, 'canceled')
}

interface UserQueue {
  active: number
  waiting: (() => void)[]
}

/**
 * Creates a fair queue for heavy work. At most `maxParallel` jobs run at the same time, and at most `maxPerUser` of one
 * user, so one user can't starve the others.
 */
export function createFairQueue(maxParallel: number, maxPerUser = Math.max(1, maxParallel - 1)) {
  /** The waiting work by user. The user whose turn is next comes first. */
  const queues = new Map<QueueKey, UserQueue>()
  let active = 0

  function startNext() {
    for (const [key, queue] of queues) {
      if (active >= maxParallel) return
      if (!queue.waiting.length || queue.active >= maxPerUser) continue
      // Move this user to the end, so that it is the turn of the others next.
      queues.delete(key)
      queues.set(key, queue)
      queue.active++
      active++
      queue.waiting.shift()!()
    }
  }

  return async function turn<T>(work: () => T | Promise<T>, key = currentKey()): Promise<T> {
    const queue = queues.get(key) ?? { active: 0, waiting: [] }
    queues.set(key, queue)
    await new Promise<void>(start => {
      queue.waiting.push(start)
      startNext()
    })
    try {
      return await work()
    } finally {
      queue.active--
      active--
      // Forget users without any work. The others come after those who haven't had a turn yet.
      queues.delete(key)
      if (queue.active || queue.waiting.length) queues.set(key, queue)
      startNext()
    }
  }
}
