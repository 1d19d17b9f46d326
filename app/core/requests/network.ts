import { readonly, ref, watch } from 'vue'

const online = ref(navigator.onLine)

/** Whether the server can be reached, as far as the device and the last request know. */
export const isOnline = readonly(online)

const apart = 5_000

/**
 * Runs whenever the server can be reached again, until the component ends in which it is called. One request may fail each
 * time where others get through: then it runs every few seconds.
 */
export function whenOnlineAgain(step: () => unknown) {
  let latest = -apart
  function run() {
    latest = performance.now()
    void step()
  }
  return watch(isOnline, (online, _before, ended) => {
    if (!online) return
    const wait = latest + apart - performance.now()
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
