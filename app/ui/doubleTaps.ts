const controls = 'a, button, input, select, textarea, label, [role]'
/**
 * Buttons that remove their row. The one of the next row then moves under the finger, and a second tap is meant for it.
 */
const rowButtons = '[data-clears-row]'

/** Two quick taps that are further apart than this, in pixels, are meant for two elements. */
const sameSpotPx = 24

/**
 * Many users tap twice. If the first tap has opened or closed something, the second one must not hit what is there now.
 * So it only counts while the element that was tapped first is still there.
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
