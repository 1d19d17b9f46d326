import { readonly, ref, watch } from 'vue'

const online = ref(navigator.onLine)

/** Whether the server can be reached, as far as the device and the last request know. */
export const isOnline = readonly(online)

const shortestPause = 5_000
const longestPause = 30_000

/**
 * Runs whenever the server can be reached again, until the component ends in which it is called. One request may fail each
 * time where others get through: as long as `step` has something to do, it runs more and more rarely.
 */
export function whenOnlineAgain(step: () => unknown) {
  let next = 0
  let pause = shortestPause
  function run() {
    next = performance.now() + pause
    pause = step() ? Math.min(pause * 2, longestPause) : shortestPause
  }
  return watch(isOnline, (online, _before, ended) => {
    if (!online) return
    const wait = next - performance.now()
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
