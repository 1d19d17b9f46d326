import { expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { useRowsInSteps } from './useIncrementalRows.ts'

vi.useFakeTimers()

/** A thread with rows of 100 pixels, whose first row is at `top`. */
function thread(top: number, wantsOlder: boolean) {
  const scrolled = vi.spyOn(window, 'scrollBy').mockReset()
  const count = ref(40)
  const folded = ref(37)
  let drawn = () => 0
  const { range } = effectScope().run(() =>
    useRowsInSteps({
      list: () => {
        const rect = { top, bottom: top + 100 * drawn() }
        return drawn() > 0 ? ({ getBoundingClientRect: () => rect } as HTMLElement) : null
      },
      count: () => count.value,
      collapsedCount: () => folded.value,
      wantsOlder: () => wantsOlder,
      startsAtEnd: false,
    }),
  )!
  drawn = () => Math.min(range.value[1], count.value) - range.value[0]
  return { count, folded, scrolled, range }
}

it.each([
  { who: 'is reading the content above the comments', top: 300, wantsOlder: false, scrolls: false },
  { who: 'has scrolled down to the comments', top: -500, wantsOlder: false, scrolls: true },
  { who: 'has asked for the older ones', top: 300, wantsOlder: true, scrolls: true },
])('adds older rows without moving the page when the user $who', async ({ top, wantsOlder, scrolls }) => {
  const { folded, scrolled, range } = thread(top, wantsOlder)
  folded.value = 20
  await vi.runAllTimersAsync()
  expect(range.value).toEqual([20, Infinity])
  expect(scrolled).toHaveBeenCalledTimes(scrolls ? 4 : 0)
})

it('shows all rows at once after the thread was empty for a moment', async () => {
  const { count, folded, range } = thread(0, false)
  folded.value = 0
  count.value = 0
  await vi.advanceTimersByTimeAsync(250)
  count.value = 90
  await vi.runAllTimersAsync()
  expect(range.value).toEqual([0, Infinity])
})
