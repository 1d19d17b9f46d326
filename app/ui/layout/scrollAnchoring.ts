const placeOf = (element: Element) => element.getBoundingClientRect().top + window.scrollY

/** Returns the first visible element below the bars, or part of it if the bars cover its beginning. */
function firstVisible(parent: Element, top: number): Element | undefined {
  for (const element of parent.children) {
    const rect = element.getBoundingClientRect()
    if (rect.bottom <= top || !rect.height || /sticky|fixed/.test(getComputedStyle(element).position)) continue
    return rect.top >= top ? element : (firstVisible(element, top) ?? element)
  }
  return undefined
}

/**
 * Returns the new element of a row. It was rendered again because other rows have pushed it into the next block of its
 * list.
 */
function rerenderedElement(element: Element) {
  const row = element.closest<HTMLElement>('[data-row]')
  const isPageGone = row?.closest('main')
  return row && !isPageGone ? document.querySelector(`[data-row="${CSS.escape(row.dataset.row!)}"]`) : undefined
}

/**
 * Scroll anchoring: keeps what the user is reading in place when something is inserted above it. All browsers except
 * Safari do that by themselves.
 */
export function anchorScrollPosition() {
  if (CSS.supports('overflow-anchor: auto')) return
  let anchor: Element | undefined
  let anchorTop = 0

  function storePosition() {
    const top = parseFloat(getComputedStyle(document.documentElement).scrollPaddingTop) || 0
    anchor = window.scrollY > 0 ? firstVisible(document.body, top) : undefined
    if (anchor) anchorTop = placeOf(anchor)
  }
  function restorePosition() {
    const now = anchor?.isConnected ? anchor : anchor && rerenderedElement(anchor)
    if (now) window.scrollBy(0, placeOf(now) - anchorTop)
    storePosition()
  }
  window.addEventListener('scroll', storePosition, { passive: true })
  new MutationObserver(restorePosition).observe(document.body, { childList: true, subtree: true })
  new ResizeObserver(restorePosition).observe(document.body)
}
