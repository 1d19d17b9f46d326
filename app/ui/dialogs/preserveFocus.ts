const buttons = 'a[href], button, summary'
const disabledOrInert = ':disabled, [inert]'
const reachable = 'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [tabindex="0"]'

interface FocusPosition {
  element: HTMLElement
  /** The ancestors of the focused element, the nearest first. */
  around: HTMLElement[]
  x: number
  y: number
}
let lastFocus: FocusPosition | undefined

function ancestorsOf({ parentElement: parent }: HTMLElement): HTMLElement[] {
  return !parent || parent.id === 'app' || parent === document.body ? [] : [parent, ...ancestorsOf(parent)]
}

/**
 * Returns the focusable element that is closest to where the lost one was, within the nearest container that still
 * exists.
 */
function closestRemaining({ around, x, y }: FocusPosition): HTMLElement | undefined {
  const rest = around.find(one => one.isConnected)
  const distanceOf = (one: HTMLElement) => {
    const { left, top } = one.getBoundingClientRect()
    return Math.hypot(left - x, top - y)
  }
  const near = [...(rest?.querySelectorAll<HTMLElement>(reachable) ?? [])].map(one => ({ one, away: distanceOf(one) }))
  return near.sort((a, b) => a.away - b.away)[0]?.one
}

const observer = new MutationObserver(restoreFocus)

function restoreFocus() {
  if (!lastFocus || document.activeElement !== document.body) return
  const { element } = lastFocus
  const next = element.isConnected ? element : closestRemaining(lastFocus)
  next?.focus({ preventScroll: true })
}

/** Focuses the element as soon as that is possible, unless another one has the focus by then. */
export function restoreFocusLater(element: HTMLElement) {
  const { left: x, top: y } = element.getBoundingClientRect()
  lastFocus = { element, around: ancestorsOf(element), x, y }
  observer.observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled', 'inert'] })
  restoreFocus()
}

function forgetFocus() {
  lastFocus = undefined
  observer.disconnect()
}

/**
 * If the focused button is disabled for a while, or removed, users of a keyboard or a screen reader continue from the
 * same position. Only for buttons: focusing a text field would open the phone's keyboard again.
 */
export function preserveFocus() {
  window.addEventListener('focusin', ({ target }) => {
    if (target === lastFocus?.element) return
    if (target instanceof HTMLElement && target.matches(buttons)) restoreFocusLater(target)
    else forgetFocus()
  })
  function leave({ target, relatedTarget }: FocusEvent) {
    // The focus moves to another element. What is rendered in the meantime must not bring it back.
    if (relatedTarget) return forgetFocus()
    // If the element that lost the focus is still usable, the user has tapped outside of it. Then don't restore the
    // focus.
    setTimeout(() => {
      const isOpen =
        target === lastFocus?.element && lastFocus?.element.isConnected && !lastFocus.element.closest(disabledOrInert)
      if (isOpen && document.activeElement === document.body) forgetFocus()
    })
  }
  // Capturing, so that it runs before any other listener renders something.
  window.addEventListener('focusout', leave, true)
}
