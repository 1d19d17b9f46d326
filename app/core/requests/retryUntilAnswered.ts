import { computed, readonly, ref, watch } from 'vue'
import type { RequestError } from './request.ts'
import { whenOnlineAgain } from './network.ts'

/** Don't warn the user if the response arrives within this time (in milliseconds). */
const slowResponseMs = 6_000
const maxRetryDelayMs = 15_000

const slowChanges = ref(0)

/** Whether a change was sent some time ago, and the server still hasn't confirmed it. */
export const hasUnconfirmedChange = computed(() => slowChanges.value > 0)

const unstoredChanges = ref(0)
/** Number of changes that are lost if the app is closed before the server responds. */
export const unstoredCount = readonly(unstoredChanges)
export async function untilChangesAreStored() {
  while (unstoredCount.value) await new Promise(done => watch(unstoredCount, done, { once: true }))
}

/**
 * Calls `attempt` until the server accepts or rejects the request. Doesn't retry if the device was offline from the
 * start: then the request was certainly not carried out, and the error is thrown at once. Stops retrying when `isOver`
 * returns true, since the user has signed out or changed. `isKept` means that the caller has stored the change, and
 * sends it again after a restart.
 */
export async function retryUntilAnswered<T>(
  attempt: () => Promise<T>,
  { isOver, isKept }: { isOver: () => boolean; isKept: boolean },
): Promise<T> {
  if (!isKept) unstoredChanges.value++
  let isSlow = false
  const timer = setTimeout(() => {
    isSlow = true
    slowChanges.value++
  }, slowResponseMs)
  /** Whether the server may have carried out the request, although there was no response. */
  let mayBeDone = false
  let retryNow = () => {}
  const stop = whenOnlineAgain(() => {
    retryNow()
    return true
  })
  try {
    for (let wait = 1000; ; wait = Math.min(wait * 2, maxRetryDelayMs)) {
      try {
        return await attempt()
      } catch (failure) {
        const { outcome } = failure as RequestError
        if (outcome === 'unknown') mayBeDone = true
        const isAnswered = outcome !== 'unknown' && outcome !== 'notSent'
        if (!mayBeDone || isAnswered || isOver()) throw failure
      }
      await new Promise<void>(done => {
        retryNow = done
        setTimeout(done, wait)
      })
    }
  } finally {
    stop()
    clearTimeout(timer)
    if (isSlow) slowChanges.value--
    if (!isKept) unstoredChanges.value--
  }
}
