import { computed, readonly, ref, watch, type Ref } from 'vue'

const online = ref(navigator.onLine)

/** Whether the server can be reached, according to the device and the last request. */
export const isOnline = readonly(online)

const hasServerError = ref(false)
/** Whether the server can be reached, and its last response wasn't an internal error, such as status 500. */
export const isServerWorking = computed(() => online.value && !hasServerError.value)

const minRetryDelayMs = 5_000
const maxRetryDelayMs = 30_000
/**
 * If it takes longer than this to reconnect, the device really was offline. If only a single request failed, another
 * one succeeds sooner.
 */
const longOfflineMs = 8_000

/**
 * Calls `step` whenever the server can be reached again, until the surrounding component is unmounted. If one request
 * always fails while others succeed, this looks like reconnecting again and again. So the delay between calls grows as
 * long as `step` returns true, which means that there was something to do.
 *
 * With `isServerWorking` as `condition`, `step` is also called after an internal error of the server. Use that only for
 * data that users can't load again themselves: if one request of a page always fails, the page would reload forever.
 */
export function whenOnlineAgain(step: () => unknown, condition: Readonly<Ref<boolean>> = isOnline) {
  let retryDelayMs = 0
  let offlineSince = 0
  /**
   * Earliest time of the next call. The delay counts from the first loss of connection after the last call, since that
   * call may have taken long.
   */
  let nextRunAt: number | undefined
  function run() {
    nextRunAt = undefined
    const hadWork = step()
    const doubledDelayMs = Math.max(retryDelayMs * 2, minRetryDelayMs)
    retryDelayMs = hadWork ? Math.min(doubledDelayMs, maxRetryDelayMs) : minRetryDelayMs
  }
  return watch(condition, (online, _before, onCleanup) => {
    const now = performance.now()
    if (!online) {
      offlineSince = now
      nextRunAt ??= now + retryDelayMs
      return
    }
    const wasReallyOffline = now - offlineSince > longOfflineMs
    if (wasReallyOffline) {
      retryDelayMs = 0
      nextRunAt = 0
    }
    const waitMs = (nextRunAt ?? 0) - now
    if (waitMs <= 0) return run()
    const timer = setTimeout(run, waitMs)
    // Don't run if the connection is lost again before.
    onCleanup(() => clearTimeout(timer))
  })
}

export function setOnline(value: boolean) {
  online.value = value
}

export function setServerError(value: boolean) {
  hasServerError.value = value
}

window.addEventListener('online', () => {
  setOnline(true)
  setServerError(false)
})
window.addEventListener('offline', () => setOnline(false))
