import { afterPaint } from '@/core/afterPaint.ts'
import { computed, nextTick, onScopeDispose, ref, watch } from 'vue'

const step = 5

interface Thread {
  list: () => HTMLElement | null
  count: () => number
  /** So many of the first rows aren't to be shown. */
  folded: () => number
  /** Whether somebody wants the older ones above those that she reads. */
  wantsOlder: () => boolean
  /** A chat shows its last words, other threads the first that are new. */
  beginsAtEnd: boolean
}

/** Draws a long thread a few rows at a time, those in sight first, so that nobody waits for hundreds of them. */
export function useRowsInSteps({ list, count, folded, wantsOlder, beginsAtEnd }: Thread) {
  const from = ref(0)
  const to = ref(0)
  let isGrowing = false
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  /** What one reads stays where it is: the rows, or what stands above them. */
  async function addAbove() {
    const place = () => list()?.getBoundingClientRect() ?? { top: 0, bottom: 0 }
    const former = place()
    from.value = Math.max(folded(), from.value - step)
    await nextTick()
    if (wantsOlder() || former.top < 0) window.scrollBy(0, place().bottom - former.bottom)
  }

  async function grow() {
    if (isGrowing) return
    isGrowing = true
    while (!isLeft && (from.value > folded() || to.value < count())) {
      if (to.value < count()) to.value += step
      else await addAbove()
      await afterPaint()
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
