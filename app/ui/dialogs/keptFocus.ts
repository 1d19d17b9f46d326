const buttons = 'a[href], button, summary'
const locked = ':disabled, [inert]'
const reachable = 'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [tabindex="0"]'

interface Place {
  element: HTMLElement
  /** What stood around it, the nearest first. */
  around: HTMLElement[]
  x: number
  y: number
}
let place: Place | undefined

function ancestorsOf({ parentElement: parent }: HTMLElement): HTMLElement[] {
  return !parent || parent.id === 'app' || parent === document.body ? [] : [parent, ...ancestorsOf(parent)]
}

/** What stands where the lost element stood, as far as something is left of its surroundings. */
function heirOf({ around, x, y }: Place): HTMLElement | undefined {
  const rest = around.find(one => one.isConnected)
  const distanceOf = (one: HTMLElement) => {
    const { left, top } = one.getBoundingClientRect()
    return Math.hypot(left - x, top - y)
  }
  const near = [...(rest?.querySelectorAll<HTMLElement>(reachable) ?? [])].map(one => ({ one, away: distanceOf(one) }))
  return near.sort((a, b) => a.away - b.away)[0]?.one
}

const observer = new MutationObserver(settle)

function settle() {
  if (!place || document.activeElement !== document.body) return
  const { element } = place
  const next = element.isConnected ? element : heirOf(place)
  next?.focus({ preventScroll: true })
}

/** Gives it the focus as soon as it can have it, unless something else has it by then. */
export function keepFocus(element: HTMLElement) {
  const { left: x, top: y } = element.getBoundingClientRect()
  place = { element, around: ancestorsOf(element), x, y }
  observer.observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled', 'inert'] })
  settle()
}

function forget() {
  place = undefined
  observer.disconnect()
}

/**
 * Whoever works by keyboard or by ear goes on where she was when a button that had the focus is locked for a while, or gone.
 * Only buttons: with a text field, the phone's keyboard would come up again.
 */
export function followFocus() {
  window.addEventListener('focusin', ({ target }) => {
    if (target === place?.element) return
    if (target instanceof HTMLElement && target.matches(buttons)) keepFocus(target)
    else forget()
  })
  function leave({ target, relatedTarget }: FocusEvent) {
    // It is on its way to something else, and what is drawn meanwhile must not call it back.
    if (relatedTarget) return forget()
    // Whoever taps beside it wants it nowhere.
    setTimeout(() => {
      const isOpen = target === place?.element && place?.element.isConnected && !place.element.closest(locked)
      if (isOpen && document.activeElement === document.body) forget()
    })
  }
  // Before anybody else hears of it, and draws.
  window.addEventListener('focusout', leave, true)
}
