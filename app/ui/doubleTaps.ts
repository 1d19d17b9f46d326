const controls = 'a, button, input, select, textarea, label, [role]'
/**
 * Selects buttons that remove their row. The button of the next row then moves under the finger, so a second tap is
 * intentional.
 */
const rowButtons = '[data-clears-row]'

/**
 * Maximum distance in pixels between the taps of a double tap. Two quick taps further apart are meant for two elements.
 */
const sameSpotPx = 24

/**
 * Ignores the second tap of a double tap if the tapped element is no longer in that place. Many users tap twice, and
 * would hit whatever the first tap has opened there.
 */
export function guardSecondTaps() {
  let first: { control: Element; x: number; y: number } | undefined

  function isUnintended({ clientX, clientY, target }: MouseEvent): boolean {
    if (!first) return false
    const { control, x, y } = first
    if (control.closest(rowButtons) && (target as Element).closest(rowButtons)) return false
    return Math.hypot(clientX - x, clientY - y) < sameSpotPx && !control.contains(document.elementFromPoint(x, y))
  }
  function check(event: MouseEvent) {
    const { detail, target, clientX: x, clientY: y } = event
    if (detail === 1 && event.type === 'mousedown' && target instanceof Element) {
      first = { control: target.closest(controls) ?? target, x, y }
    }
    if (detail < 2 || !isUnintended(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('mousedown', check, true)
  window.addEventListener('click', check, true)
}
