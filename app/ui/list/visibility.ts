import { afterPaint } from '@/core/afterPaint.ts'

/** Called when an element comes near the visible area, or leaves it. Returns true if it has rendered anything. */
type Watcher = (isNear: boolean) => boolean

const watchers = new WeakMap<Element, Watcher>()
const endListeners = new WeakMap<Element, (isNear: boolean) => void>()
const changedElements = new Map<Element, boolean>()
let isNotifying = false

/** Calls the watchers one at a time, so that scrolling and tapping don't have to wait for all of them. */
async function notifyWatchers() {
  if (isNotifying) return
  isNotifying = true
  try {
    for (const [element, isNear] of changedElements) {
      changedElements.delete(element)
      if (watchers.get(element)?.(isNear)) await afterPaint()
    }
  } finally {
    isNotifying = false
  }
}

/** Notifies the watchers of all elements. "Near" is everything that a quick swipe could make visible. */
const observer = new IntersectionObserver(
  entries => {
    for (const { target, isIntersecting } of entries) {
      const listener = endListeners.get(target)
      if (listener) listener(isIntersecting)
      else changedElements.set(target, isIntersecting)
    }
    void notifyWatchers()
  },
  // `scrollMargin` is for lists that scroll within the page.
  { rootMargin: '1000px 0px', scrollMargin: '1000px 0px' },
)

export function watchVisibility(element: Element, watcher: Watcher) {
  watchers.set(element, watcher)
  observer.observe(element)
}

/**
 * Watches the end of a list, to load more rows in time. The listener is called immediately, not in turn like the
 * watchers of row blocks: while these are being rendered, the end would still count as near, and too many rows would be
 * loaded.
 */
export function watchEnd(element: Element, listener: (isNear: boolean) => void) {
  endListeners.set(element, listener)
  observer.observe(element)
}

export function unwatchVisibility(element: Element) {
  observer.unobserve(element)
  watchers.delete(element)
  endListeners.delete(element)
}
