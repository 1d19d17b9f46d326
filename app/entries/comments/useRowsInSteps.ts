import { afterPaint } from '@/core/afterPaint.ts'
import { computed, nextTick, ref, watch } from 'vue'

const step = 5

interface Thread {
  list: () => HTMLElement | null
  count: () => number
  /** So many of the first rows aren't to be shown. */
  folded: () => number
  /** A chat shows its last words, other threads the first that are new. */
  beginsAtEnd: boolean
}

/** Draws a long thread a few rows at a time, those in sight first, so that nobody waits for hundreds of them. */
export function useRowsInSteps({ list, count, folded, beginsAtEnd }: Thread) {
  const from = ref(0)
  const to = ref(0)
  let isGrowing = false

  /** What one reads stays where it is. */
  async function addAbove() {
    const bottom = () => list()?.getBoundingClientRect().bottom ?? 0
    const former = bottom()
    from.value = Math.max(folded(), from.value - step)
    await nextTick()
    window.scrollBy(0, bottom() - former)
  }

  async function grow() {
    if (isGrowing) return
    isGrowing = true
    while (from.value > folded() || to.value < count()) {
      if (to.value < count()) to.value += step
      else await addAbove()
      await afterPaint()
      if (!list()) return
    }
    // What comes now shows at once.
    to.value = Infinity
    isGrowing = false
  }

  function begin() {
    from.value = beginsAtEnd ? Math.max(folded(), count() - step) : folded()
    to.value = beginsAtEnd ? Infinity : from.value + step
    void afterPaint().then(grow)
  }

  watch([count, folded], () => (to.value ? void grow() : count() && begin()), { immediate: true })

  return {
    range: computed(() => [from.value, to.value] as const),
    /** For those who are led to one of them. */
    drawAll() {
      from.value = folded()
      to.value = Infinity
    },
  }
}
