import { expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { useRowsInSteps } from './useRowsInSteps.ts'

vi.useFakeTimers()

/** A thread of rows 100 pixels high, whose first row stands at `top`. */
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
      folded: () => folded.value,
      wantsOlder: () => wantsOlder,
      beginsAtEnd: false,
    }),
  )!
  drawn = () => Math.min(range.value[1], count.value) - range.value[0]
  return { count, folded, scrolled, range }
}

it.each([
  { who: 'reads what stands above the comments', top: 300, wantsOlder: false, scrolls: false },
  { who: 'has scrolled on', top: -500, wantsOlder: false, scrolls: true },
  { who: 'wants the older ones', top: 300, wantsOlder: true, scrolls: true },
])('older rows leave the page where it is for who $who', async ({ top, wantsOlder, scrolls }) => {
  const { folded, scrolled, range } = thread(top, wantsOlder)
  folded.value = 20
  await vi.runAllTimersAsync()
  expect(range.value).toEqual([20, Infinity])
  expect(scrolled).toHaveBeenCalledTimes(scrolls ? 4 : 0)
})

it('a thread that was empty for a moment shows all that comes', async () => {
  const { count, folded, range } = thread(0, false)
  folded.value = 0
  count.value = 0
  await vi.advanceTimersByTimeAsync(250)
  count.value = 90
  await vi.runAllTimersAsync()
  expect(range.value).toEqual([0, Infinity])
})
