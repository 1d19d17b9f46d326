import { afterPaint } from '@/core/afterPaint.ts'
import { nextTick, onScopeDispose, readonly, shallowRef } from 'vue'

/** The longest time in milliseconds that rendering may block a tap. */
const maxSliceMs = 16

const queue = new Set<() => void>()
let isProcessing = false

/** Renders all queued parts, in slices with a pause after each, so that taps don't have to wait. */
async function processQueue() {
  if (isProcessing) return
  isProcessing = true
  while (queue.size) {
    await afterPaint()
    const start = performance.now()
    for (const step of queue) {
      queue.delete(step)
      step()
      await nextTick()
      if (performance.now() - start > maxSliceMs) break
    }
  }
  isProcessing = false
}

/** Returns a ref that becomes true when everything queued earlier has been rendered. */
export function useRenderQueue() {
  const isDue = shallowRef(false)
  const step = () => void (isDue.value = true)
  queue.add(step)
  void processQueue()
  onScopeDispose(() => queue.delete(step))
  return readonly(isDue)
}
