import { getCurrentScope, onScopeDispose, shallowRef, watch, type WatchSource } from 'vue'
import { applyCachedThenFresh, type CachedResponse } from './cachedResponse.ts'
import { whenOnlineAgain } from './network.ts'
import { RequestError } from './request.ts'

/**
 * Loads data for a component: from the cache first, then from the server. `busy` is true until the first response;
 * `failed` is the error of the last request. The response of an outdated request is ignored. Reloads when `source`
 * changes.
 */
export function useAsyncData<T>(load: () => CachedResponse<T>, source?: WatchSource) {
  const data = shallowRef<T>()
  const busy = shallowRef(true)
  const failed = shallowRef<unknown>()
  let latestRequest = 0

  async function reload(): Promise<void> {
    latestRequest++
    const requestNumber = latestRequest
    const isOutdated = () => requestNumber !== latestRequest
    const handleData = (value: T) => {
      if (isOutdated()) return
      failed.value = undefined
      data.value = value
      busy.value = false
    }
    const handleError = (reason: unknown) => {
      if (isOutdated()) return
      // Stop showing an entry that no longer exists.
      if (reason instanceof RequestError && reason.status === 404) data.value = undefined
      failed.value = reason
      busy.value = false
    }
    busy.value = data.value === undefined
    const response = load()
    // Apply the cached response synchronously, so that no loading state is rendered first.
    if (response.stored) handleData(response.stored)
    await applyCachedThenFresh(response, handleData, handleError)
  }

  if (source) {
    watch(source, () => {
      data.value = undefined
      failed.value = undefined
      void reload()
    })
  }
  whenOnlineAgain(() => failed.value && reload())
  // Ignore responses that arrive after the component is unmounted.
  if (getCurrentScope()) onScopeDispose(() => latestRequest++)
  void reload()
  return { data, busy, failed, reload }
}
