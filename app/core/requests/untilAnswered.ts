import { computed, readonly, ref, watch } from 'vue'
import type { FailedReply } from './reply.ts'
import { whenOnlineAgain } from './network.ts'

/** Nobody needs to be told of an answer that takes a moment. */
const overdue = 6_000
const longestPause = 15_000

const waiting = ref(0)

/** Something was sent, and nobody knows yet whether it was done. */
export const isUnanswered = computed(() => waiting.value > 0)

const inMemory = ref(0)
/** So many changes are lost when the app ends before they are answered. */
export const unkept = readonly(inMemory)
export async function untilAllKept() {
  while (unkept.value) await new Promise(done => watch(unkept, done, { once: true }))
}

/**
 * Tries until the server has said yes or no. `isOver` tells that nobody may ask in this name any more, `isKept` that the
 * sender comes back to it after the app's end. What never left the device fails at once.
 */
export async function untilAnswered<T>(
  attempt: () => Promise<T>,
  { isOver, isKept }: { isOver: () => boolean; isKept: boolean },
): Promise<T> {
  if (!isKept) inMemory.value++
  let isTold = false
  const timer = setTimeout(() => {
    isTold = true
    waiting.value++
  }, overdue)
  let wasSent = false
  let goOn = () => {}
  const stop = whenOnlineAgain(() => {
    goOn()
    return true
  })
  try {
    for (let wait = 1000; ; wait = Math.min(wait * 2, longestPause)) {
      try {
        return await attempt()
      } catch (failure) {
        const { end } = failure as FailedReply
        wasSent ||= end === 'unknown'
        if (!wasSent || (end !== 'unknown' && end !== 'notSent') || isOver()) throw failure
      }
      await new Promise<void>(done => {
        goOn = done
        setTimeout(done, wait)
      })
    }
  } finally {
    stop()
    clearTimeout(timer)
    if (isTold) waiting.value--
    if (!isKept) inMemory.value--
  }
}
