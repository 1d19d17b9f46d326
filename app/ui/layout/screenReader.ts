import { ref } from 'vue'

/** Text that screen readers announce when it changes. They don't notice other changes on the screen. */
export const liveRegionText = ref('')

/**
 * Delay in milliseconds before the announced text is removed. Otherwise, screen reader users would come across it at
 * the end of the page.
 */
const clearAfterMs = 5000
let clearTimer: ReturnType<typeof setTimeout> | undefined

export function announceToScreenReader(text: string) {
  clearTimeout(clearTimer)
  // Screen readers only announce a text if it has changed, so add a space to repeat it.
  liveRegionText.value = liveRegionText.value === text ? `${text}\u00a0` : text
  clearTimer = setTimeout(() => (liveRegionText.value = ''), clearAfterMs)
}
