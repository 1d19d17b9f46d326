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

/** The click of a press that has just left a field. */
let leaving: Event | undefined
/** What the field asks comes first: nothing that was pressed happens below the question. */
export function holdPress() {
  leaving?.stopPropagation()
  // Otherwise a link leads on by itself.
  leaving?.preventDefault()
}

/**
 * The press that leaves a field is aimed at something else. What the field then does must not move that away: it happens
 * with the click, before anything that was clicked hears of it.
 */
export function afterPress(step: () => void) {
  if (!isPressed) return step()
  const run = (click?: Event) => {
    clearTimeout(timer)
    window.removeEventListener('click', run, true)
    leaving = click
    step()
    leaving = undefined
  }
  const timer = setTimeout(run, longestPress)
  window.addEventListener('click', run, true)
}
