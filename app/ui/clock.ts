import { onScopeDispose, readonly, shallowRef } from 'vue'

const now = shallowRef(Date.now())
/** Number of components that use the clock. */
let userCount = 0
let timer: ReturnType<typeof setInterval> | undefined

/** Returns the current time in milliseconds, as a ref that is updated every minute. */
export function useClock() {
  userCount++
  if (userCount === 1) {
    now.value = Date.now()
    timer = setInterval(() => (now.value = Date.now()), 60_000)
  }
  onScopeDispose(() => {
    userCount--
    if (!userCount) clearInterval(timer)
  })
  return readonly(now)
}
