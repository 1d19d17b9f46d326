/** Number of mouse clicks and taps so far. All events of the same press see the same number. */
export let pressCount = 0
/** Whether a mouse button or finger is down, or was released and its click event is still to come. */
let isPressed = false
window.addEventListener(
  'pointerdown',
  () => {
    pressCount++
    isPressed = true
  },
  true,
)
for (const end of ['click', 'pointercancel']) window.addEventListener(end, () => void (isPressed = false), true)

const maxPressMs = 700

/**
 * Runs `step` after the current press. Pressing a button first blurs the field that had the focus: if that changed the
 * layout, the button would move away from the pointer. So `step` runs with the click, before all other click handlers.
 */
export function afterPress(step: () => void) {
  if (!isPressed) return step()
  const run = () => {
    clearTimeout(timer)
    window.removeEventListener('click', run, true)
    step()
  }
  const timer = setTimeout(run, maxPressMs)
  window.addEventListener('click', run, true)
}
