import { onScopeDispose, readonly, shallowRef } from 'vue'

const now = shallowRef(Date.now())
let watching = 0
let timer: ReturnType<typeof setInterval> | undefined

/** Returns the current time in milliseconds, as a ref that is updated every minute. */
export function useClock() {
  if (!watching++) {
    now.value = Date.now()
    timer = setInterval(() => (now.value = Date.now()), 60_000)
  }
  onScopeDispose(() => {
    if (!--watching) clearInterval(timer)
  })
  return readonly(now)
}
