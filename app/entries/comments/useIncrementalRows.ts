import { afterPaint } from '@/core/afterPaint.ts'
import { computed, nextTick, onScopeDispose, ref, watch } from 'vue'

const rowsPerStep = 5

interface Thread {
  list: () => HTMLElement | null
  count: () => number
  /** Number of collapsed rows at the beginning. */
  collapsedCount: () => number
  /** Whether the user has asked for the older comments. */
  wantsOlder: () => boolean
  /** Whether to start with the last rows, as a chat does. Other threads start with the first new comment. */
  startsAtEnd: boolean
}

/**
 * Renders a long thread in steps of a few rows, the visible ones first, since rendering hundreds at once would block
 * the page.
 */
export function useRowsInSteps({ list, count, collapsedCount, wantsOlder, startsAtEnd }: Thread) {
  const from = ref(0)
  const to = ref(0)
  let isGrowing = false
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  /** Renders more of the rows above, and scrolls by their height, so that what the user reads stays in place. */
  async function addAbove() {
    const listPosition = () => list()?.getBoundingClientRect() ?? { top: 0, bottom: 0 }
    const previous = listPosition()
    from.value = Math.max(collapsedCount(), from.value - rowsPerStep)
    await nextTick()
    if (wantsOlder() || previous.top < 0) window.scrollBy(0, listPosition().bottom - previous.bottom)
  }

  async function grow() {
    if (isGrowing) return
    isGrowing = true
    while (!isLeft && (from.value > collapsedCount() || to.value < count())) {
      if (to.value < count()) to.value += rowsPerStep
      else await addAbove()
      await afterPaint()
    }
    // From now on, rows that are added are rendered immediately.
    to.value = Infinity
    isGrowing = false
  }

  function renderFirst() {
    if (startsAtEnd) {
      from.value = Math.max(collapsedCount(), count() - rowsPerStep)
      to.value = Infinity
    } else {
      from.value = collapsedCount()
      to.value = from.value + rowsPerStep
    }
    void afterPaint().then(grow)
  }

  watch(
    [count, collapsedCount],
    () => {
      const hasStarted = to.value > 0
      if (hasStarted) void grow()
      else if (count()) renderFirst()
    },
    { immediate: true },
  )

  return {
    range: computed(() => [from.value, to.value] as const),
    /** Renders all rows, so that one of them can be scrolled to. */
    renderAll() {
      from.value = collapsedCount()
      to.value = Infinity
    },
  }
}
