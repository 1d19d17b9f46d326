const placeOf = (element: Element) => element.getBoundingClientRect().top + window.scrollY

/** The topmost thing below the bars, or the part of it where those cut it. */
function firstInSight(parent: Element, top: number): Element | undefined {
  for (const element of parent.children) {
    const rect = element.getBoundingClientRect()
    if (rect.bottom <= top || !rect.height || /sticky|fixed/.test(getComputedStyle(element).position)) continue
    return rect.top >= top ? element : (firstInSight(element, top) ?? element)
  }
  return undefined
}

/** A row that others push on into the next block of its list is drawn anew there. */
function drawnAnew(element: Element) {
  const row = element.closest<HTMLElement>('[data-row]')
  const isPageGone = row?.closest('main')
  return row && !isPageGone ? document.querySelector(`[data-row="${CSS.escape(row.dataset.row!)}"]`) : undefined
}

/** What one reads stays under the thumb when something comes in above it: all browsers see to that, but for Safari. */
export function holdPlace() {
  if (CSS.supports('overflow-anchor: auto')) return
  let held: Element | undefined
  let place = 0

  function look() {
    const top = parseFloat(getComputedStyle(document.documentElement).scrollPaddingTop) || 0
    held = window.scrollY > 0 ? firstInSight(document.body, top) : undefined
    if (held) place = placeOf(held)
  }
  function hold() {
    const now = held?.isConnected ? held : held && drawnAnew(held)
    if (now) window.scrollBy(0, placeOf(now) - place)
    look()
  }
  window.addEventListener('scroll', look, { passive: true })
  new MutationObserver(hold).observe(document.body, { childList: true, subtree: true })
  new ResizeObserver(hold).observe(document.body)
}
