import { ref } from 'vue'

/** Text that screen readers announce. They don't notice what has just changed on the screen. */
export const liveRegionText = ref('')

/**
 * After this time, in milliseconds, the text has been announced. It is removed, so that users don't come across it at
 * the end of the page.
 */
const clearAfterMs = 5000
let clearTimer: ReturnType<typeof setTimeout> | undefined

export function announceToScreenReader(text: string) {
  clearTimeout(clearTimer)
  // Screen readers only repeat a text if something in it has changed.
  liveRegionText.value = liveRegionText.value === text ? `${text}\u00a0` : text
  clearTimer = setTimeout(() => (liveRegionText.value = ''), clearAfterMs)
}
