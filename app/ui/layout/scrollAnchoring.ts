/** Returns the distance from the top of the page. */
const offsetOf = (element: Element) => element.getBoundingClientRect().top + window.scrollY

/** Returns the first visible element below the bars, or part of it if the bars cover its beginning. */
function firstVisible(parent: Element, top: number): Element | undefined {
  for (const element of parent.children) {
    const rect = element.getBoundingClientRect()
    const isVisible = rect.height > 0 && rect.bottom > top
    // Bars stay where they are.
    if (!isVisible || /sticky|fixed/.test(getComputedStyle(element).position)) continue
    const isCovered = rect.top < top
    return isCovered ? (firstVisible(element, top) ?? element) : element
  }
  return undefined
}

/**
 * Returns the new element of a row. It was rendered again because other rows have pushed it into the next block of its
 * list.
 */
function rerenderedElement(element: Element) {
  const row = element.closest<HTMLElement>('[data-row]')
  if (!row) return undefined
  // The whole page was removed, not only this row.
  const isPageGone = row.closest('main')
  return isPageGone ? undefined : document.querySelector(`[data-row="${CSS.escape(row.dataset.row!)}"]`)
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
    if (anchor) anchorTop = offsetOf(anchor)
  }
  function restorePosition() {
    const currentElement = anchor?.isConnected ? anchor : anchor && rerenderedElement(anchor)
    if (currentElement) window.scrollBy(0, offsetOf(currentElement) - anchorTop)
    storePosition()
  }
  window.addEventListener('scroll', storePosition, { passive: true })
  new MutationObserver(restorePosition).observe(document.body, { childList: true, subtree: true })
  new ResizeObserver(restorePosition).observe(document.body)
}
