const controls = 'a, button, input, select, textarea, label, [role]'
/** Buttons that take their row away: the next row's comes up under the finger, and is meant as well. */
const rowButtons = '[data-clears-row]'

/** Further apart, two quick taps are meant for two things. */
const sameSpot = 24

/**
 * Many people tap twice. What the first tap has opened or closed must not be hit by the second: it counts only as long as
 * what was tapped first is still there.
 */
export function guardSecondTaps() {
  let first: { control: Element; x: number; y: number } | undefined

  function isAstray({ clientX, clientY, target }: MouseEvent): boolean {
    if (!first) return false
    const { control, x, y } = first
    if (control.closest(rowButtons) && (target as Element).closest(rowButtons)) return false
    return Math.hypot(clientX - x, clientY - y) < sameSpot && !control.contains(document.elementFromPoint(x, y))
  }
  function check(event: MouseEvent) {
    const { detail, target, clientX: x, clientY: y } = event
    if (detail === 1 && event.type === 'mousedown' && target instanceof Element) {
      first = { control: target.closest(controls) ?? target, x, y }
    }
    if (detail < 2 || !isAstray(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('mousedown', check, true)
  window.addEventListener('click', check, true)
}
