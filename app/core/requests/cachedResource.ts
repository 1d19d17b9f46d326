import type { Answer } from '@api/common.ts'
import { shallowRef } from 'vue'
import { events } from '../events.ts'
import { loginProcess } from './loginProcess.ts'
import { ajax } from './ajax.ts'
import { applyCachedThenFresh } from './cachedResponse.ts'
import { isServerWorking, whenOnlineAgain } from './network.ts'

export interface CachedResource<T> {
  /** The data loaded so far. Reactive: reading it starts the first load. */
  readonly value: T | undefined
  /** Whether the last request failed. `value` then still has the previous data. */
  readonly failed: boolean
  /** Resolves with the first response, which may be cached, or rejects if there is none. */
  ready(): Promise<T>
  /**
   * Like `ready()`, but loads the data again if `holds` returns false for the cached data, because it is too old for
   * the caller.
   */
  readyWith(holds: (known: T) => unknown): Promise<T>
  /** Loads the data from the server, or rejects. Simultaneous calls share one request. */
  fresh(): Promise<T>
  /** Like `fresh()`, but never rejects: the old data stays. */
  refresh(): Promise<void>
}

/**
 * Server data that the whole session shares. It is loaded on first use, from the cache and then from the server, and
 * again when the server invalidates `staleName`. It is never reset, since the page is reloaded when a session ends.
 */
export function cachedResource<A extends Answer, T>(path: string, staleName: string, read: (response: A) => T) {
  const value = shallowRef<T>()
  const failed = shallowRef(false)
  let loading: Promise<T> | undefined
  let refreshing: Promise<T> | undefined

  function take(response: A): T {
    failed.value = false
    return (value.value = read(response))
  }
  const markFailed = () => void (failed.value = true)

  async function load(): Promise<T> {
    await loginProcess
    events.on('cacheUpdated', ({ data }) => {
      // Also refresh when the user's rights change: every response depends on their hotels and rights.
      if (!data.names.includes(staleName) && !data.names.includes('rights')) return
      // A request in progress may have read the data before it changed.
      void Promise.allSettled([refreshing]).then(resource.refresh)
    })
    const response = ajax(path).getc<A>()
    await applyCachedThenFresh(response, take, markFailed)
    return response.then(() => value.value!)
  }

  const resource: CachedResource<T> = {
    get value() {
      resource.ready().catch(() => undefined)
      return value.value
    },
    get failed() {
      return failed.value
    },
    ready: () =>
      (loading ??= load().catch(failure => {
        markFailed()
        // Forget the failed request, so that the next caller tries again.
        loading = undefined
        throw failure
      })),
    readyWith: async holds => {
      const known = await resource.ready()
      return holds(known) ? known : resource.fresh()
    },
    fresh: () =>
      (refreshing ??= ajax(path, { quiet: true })
        .get<A>()
        .then(take)
        .finally(() => (refreshing = undefined))),
    refresh: () => resource.fresh().then(() => undefined, markFailed),
  }
  async function catchUp() {
    await resource.ready()
    if (failed.value) await resource.refresh()
  }
  whenOnlineAgain(() => failed.value && catchUp().catch(() => undefined), isServerWorking)
  return resource
}
