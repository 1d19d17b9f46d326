import { afterPaint } from '@/core/afterPaint.ts'
import { nextTick, onScopeDispose, readonly, shallowRef } from 'vue'

/** In milliseconds: nobody feels that a tap waits for so long. */
const longest = 16

const waiting = new Set<() => void>()
let isCalling = false

async function callAll() {
  if (isCalling) return
  isCalling = true
  while (waiting.size) {
    await afterPaint()
    const start = performance.now()
    for (const step of waiting) {
      waiting.delete(step)
      step()
      await nextTick()
      if (performance.now() - start > longest) break
    }
  }
  isCalling = false
}

/** Set when all that asked for a turn before has been drawn. */
export function useTurn() {
  const isDue = shallowRef(false)
  const step = () => void (isDue.value = true)
  waiting.add(step)
  void callAll()
  onScopeDispose(() => waiting.delete(step))
  return readonly(isDue)
}
