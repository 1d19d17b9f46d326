/** Counts the presses: what belongs to the same one has the same number. */
export let presses = 0
/** From a press on until its click has arrived. */
let isPressed = false
window.addEventListener(
  'pointerdown',
  () => {
    presses++
    isPressed = true
  },
  true,
)
for (const end of ['click', 'pointercancel']) window.addEventListener(end, () => void (isPressed = false), true)

const longestPress = 700

/**
 * The press that leaves a field is aimed at something else. What the field then does must not move that away: it happens
 * with the click, before anything that was clicked hears of it.
 */
export function afterPress(step: () => void) {
  if (!isPressed) return step()
  const run = () => {
    clearTimeout(timer)
    window.removeEventListener('click', run, true)
    step()
  }
  const timer = setTimeout(run, longestPress)
  window.addEventListener('click', run, true)
}
