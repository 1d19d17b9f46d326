/*
 * Mounts the timeline bar with work that a break overlaps, taps where both lie, and expects the
 * break to be selected before and after the bubbles are replaced.
 */
import { expect, test } from 'vitest'
import { createApp, h, nextTick, shallowRef } from 'vue'
import TimelineBar from './TimelineBar.vue'
import type { TimelineBubble } from './timeline.ts'

const hour = 3600
/** Two rooms. The first one was interrupted by a break. */
const createBubbles = (): TimelineBubble[] => [
  { type: 'work', unitName: '101', begin: 0, end: 5 * hour, leftPercent: 0, rightPercent: 50, duration: 300 },
  { type: 'pause', unitName: '', begin: 2 * hour, end: 3 * hour, leftPercent: 20, rightPercent: 70, duration: 60 },
  {
    type: 'present',
    unitName: '102',
    begin: 6 * hour,
    end: 8 * hour,
    leftPercent: 60,
    rightPercent: 20,
    duration: 120,
  },
]

test('a tap on a break selects it, not the work below, and it stays selected when the timeline is refreshed', async () => {
  const bubbles = shallowRef(createBubbles())
  const timeline = { startTimestamp: 0, endTimestamp: 10 * hour, hours: [], bubbles: new Map() }
  const container = document.createElement('div')
  const app = createApp(() => h(TimelineBar, { name: 'Ann', bubbles: bubbles.value, timeline }))
  app.mount(container)
  const line = container.querySelector<HTMLElement>('.line')!
  // The container isn't in the document, so its elements have no size. With this rectangle,
  // `clientX` equals the percentage along the line.
  line.getBoundingClientRect = () => new DOMRect(0, 0, 100, 28)
  // 25% lies within both the work (0 to 50%) and the break (20 to 30%).
  line.dispatchEvent(new MouseEvent('click', { clientX: 25 }))
  await nextTick()
  expect(container.querySelector('p')?.textContent).toContain('Break')

  // Equal values in new objects, so a selection held by object identity would be lost.
  bubbles.value = createBubbles()
  await nextTick()
  expect(container.querySelector('.told')?.className).toContain('pause')
  // The break has index 1 in the bubbles.
  expect(container.querySelector('input')?.value).toBe('1')
  app.unmount()
})
