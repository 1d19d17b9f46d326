import { readonly, ref, watch } from 'vue'

const online = ref(navigator.onLine)

/** Whether the server can be reached, as far as the device and the last request know. */
export const isOnline = readonly(online)

const shortestPause = 5_000
const longestPause = 30_000
/** Where only one request got lost, another one gets through sooner. */
const cutOff = 8_000

/**
 * Runs whenever the server can be reached again, until the component ends in which it is called. One request may fail each
 * time where others get through: as long as `step` has something to do, it runs more and more rarely.
 */
export function whenOnlineAgain(step: () => unknown) {
  let pause = 0
  let lostAt = 0
  /** Counted from when the connection was first lost after the latest run, which may have taken long. */
  let next: number | undefined
  function run() {
    next = undefined
    pause = step() ? Math.min(Math.max(pause * 2, shortestPause), longestPause) : shortestPause
  }
  return watch(isOnline, (online, _before, ended) => {
    const now = performance.now()
    if (!online) {
      lostAt = now
      next ??= now + pause
      return
    }
    if (now - lostAt > cutOff) pause = next = 0
    const wait = (next ?? 0) - now
    if (wait <= 0) return run()
    const timer = setTimeout(run, wait)
    ended(() => clearTimeout(timer))
  })
}

export function setOnline(value: boolean) {
  online.value = value
}

window.addEventListener('online', () => setOnline(true))
window.addEventListener('offline', () => setOnline(false))
