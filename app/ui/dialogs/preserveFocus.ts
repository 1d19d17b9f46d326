const buttons = 'a[href], button, summary'
const disabledOrInert = ':disabled, [inert]'
const reachable = 'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [tabindex="0"]'

interface FocusPosition {
  element: HTMLElement
  /** The ancestors of the focused element, the nearest first. */
  ancestors: HTMLElement[]
  x: number
  y: number
}
let lastFocus: FocusPosition | undefined

/** Returns the ancestors within the app or a dialog, the nearest first. */
function ancestorsOf({ parentElement: parent }: HTMLElement): HTMLElement[] {
  if (!parent || parent.id === 'app' || parent === document.body) return []
  return [parent, ...ancestorsOf(parent)]
}

/**
 * Returns the focusable element that is closest to where the lost one was, within the nearest container that still
 * exists.
 */
function closestRemaining({ ancestors, x, y }: FocusPosition): HTMLElement | undefined {
  const container = ancestors.find(ancestor => ancestor.isConnected)
  if (!container) return undefined
  const elements = [...container.querySelectorAll<HTMLElement>(reachable)]
  const candidates = elements.map(element => {
    const { left, top } = element.getBoundingClientRect()
    return { element, distance: Math.hypot(left - x, top - y) }
  })
  return candidates.sort((a, b) => a.distance - b.distance)[0]?.element
}

const observer = new MutationObserver(restoreFocus)

function restoreFocus() {
  if (!lastFocus || document.activeElement !== document.body) return
  const { element } = lastFocus
  const elementToFocus = element.isConnected ? element : closestRemaining(lastFocus)
  elementToFocus?.focus({ preventScroll: true })
}

/** Focuses the element as soon as that is possible, unless another one has the focus by then. */
export function restoreFocusLater(element: HTMLElement) {
  const { left: x, top: y } = element.getBoundingClientRect()
  lastFocus = { element, ancestors: ancestorsOf(element), x, y }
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
  function handleFocusOut({ target, relatedTarget }: FocusEvent) {
    // The focus moves to another element. What is rendered in the meantime must not bring it back.
    if (relatedTarget) return forgetFocus()
    // Wait until the element is disabled or removed, if that is why it has lost the focus.
    setTimeout(() => {
      if (!lastFocus || target !== lastFocus.element) return
      const { element } = lastFocus
      const isUsable = element.isConnected && !element.closest(disabledOrInert)
      // The user has tapped outside of the element. Then don't restore the focus.
      if (isUsable && document.activeElement === document.body) forgetFocus()
    })
  }
  // Capturing, so that it runs before any other listener renders something.
  window.addEventListener('focusout', handleFocusOut, true)
}
