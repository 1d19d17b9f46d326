import { events } from '../events.ts'
import type { CachedResponse } from './cachedResponse.ts'

const maxResponses = 100
const lastResponses = new Map<string, unknown>()
const runningRequests = new Map<string, Promise<unknown>>()
events.on('logoutComplete', () => lastResponses.clear())

/** Simultaneous calls with the same key share one request. */
export function shareRequest<T>(key: string, read: () => Promise<T>): Promise<T> {
  const running =
    (runningRequests.get(key) as Promise<T> | undefined) ?? read().finally(() => runningRequests.delete(key))
  runningRequests.set(key, running)
  return running
}

/**
 * Returns the last response under this key immediately, followed by that of the server. Cached in memory only: for data
 * that should not be stored on the device, but is opened again and again.
 */
export function withLastResponse<T>(key: string, read: () => Promise<T>): CachedResponse<T> {
  async function loadAndStore() {
    const response = await read()
    lastResponses.delete(key)
    lastResponses.set(key, response)
    if (lastResponses.size > maxResponses) lastResponses.delete(lastResponses.keys().next().value!)
    return response
  }
  return Object.assign(loadAndStore(), { stored: lastResponses.get(key) as T | undefined })
}
