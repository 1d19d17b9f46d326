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
  let firstTap: { control: Element; x: number; y: number } | undefined

  function isUnintended({ clientX, clientY, target }: MouseEvent): boolean {
    if (!firstTap) return false
    const { control, x, y } = firstTap
    const areRowButtons = control.closest(rowButtons) && (target as Element).closest(rowButtons)
    if (areRowButtons) return false
    const isSameSpot = Math.hypot(clientX - x, clientY - y) < sameSpotPx
    return isSameSpot && !control.contains(document.elementFromPoint(x, y))
  }
  function check(event: MouseEvent) {
    // The number of taps in quick succession.
    const { detail: tapCount, target, clientX: x, clientY: y } = event
    if (tapCount === 1 && event.type === 'mousedown' && target instanceof Element) {
      firstTap = { control: target.closest(controls) ?? target, x, y }
    }
    if (tapCount < 2 || !isUnintended(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('mousedown', check, true)
  window.addEventListener('click', check, true)
}
