import { getCurrentScope, onScopeDispose, shallowRef, watch, type WatchSource } from 'vue'
import { applyCachedThenFresh, type CachedResponse } from './cachedResponse.ts'
import { whenOnlineAgain } from './network.ts'
import { RequestError } from './request.ts'

/**
 * Loads data for a component: from the cache first, then from the server. `busy` is true until the first response;
 * `failed` is the error of the last request. The response of an outdated request is ignored. Reloads when `follows`
 * changes.
 */
export function useAsyncData<T>(ask: () => CachedResponse<T>, follows?: WatchSource) {
  const data = shallowRef<T>()
  const busy = shallowRef(true)
  const failed = shallowRef<unknown>()
  let latestRequest = 0

  async function reload(): Promise<void> {
    const requestNumber = ++latestRequest
    const isLatest = () => requestNumber === latestRequest
    const take = (value: T) => {
      if (!isLatest()) return
      failed.value = undefined
      data.value = value
      busy.value = false
    }
    const fail = (reason: unknown) => {
      if (!isLatest()) return
      // Stop showing an entry that no longer exists.
      if (reason instanceof RequestError && reason.status === 404) data.value = undefined
      failed.value = reason
      busy.value = false
    }
    busy.value = data.value === undefined
    const response = ask()
    // Apply the cached response synchronously, so that no loading state is rendered first.
    if (response.stored) take(response.stored)
    await applyCachedThenFresh(response, take, fail)
  }

  if (follows) {
    watch(follows, () => {
      data.value = undefined
      failed.value = undefined
      void reload()
    })
  }
  whenOnlineAgain(() => failed.value && reload())
  if (getCurrentScope()) onScopeDispose(() => latestRequest++)
  void reload()
  return { data, busy, failed, reload }
}
