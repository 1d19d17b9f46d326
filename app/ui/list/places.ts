import { afterPaint } from '@/core/afterPaint.ts'

/** Tells whether that took drawing. */
type Watcher = (isNear: boolean) => boolean

const watchers = new WeakMap<Element, Watcher>()
const ends = new WeakMap<Element, (isNear: boolean) => void>()
const moved = new Map<Element, boolean>()
let isTelling = false

/** One at a time, so that whoever scrolls or taps meanwhile doesn't wait for all of them. */
async function tell() {
  if (isTelling) return
  isTelling = true
  try {
    for (const [element, isNear] of moved) {
      moved.delete(element)
      if (watchers.get(element)?.(isNear)) await afterPaint()
    }
  } finally {
    isTelling = false
  }
}

/** One observer for all: near is what a quick flick of the thumb could bring into the window. */
const observer = new IntersectionObserver(
  entries => {
    for (const { target, isIntersecting } of entries) {
      const hear = ends.get(target)
      if (hear) hear(isIntersecting)
      else moved.set(target, isIntersecting)
    }
    void tell()
  },
  // The second is for lists that scroll within the page.
  { rootMargin: '1000px 0px', scrollMargin: '1000px 0px' },
)

export function watchPlace(element: Element, watcher: Watcher) {
  watchers.set(element, watcher)
  observer.observe(element)
}

/** The end of a list is known at once: while rows are still being drawn it would count as near, and ask for more of them. */
export function watchEnd(element: Element, hear: (isNear: boolean) => void) {
  ends.set(element, hear)
  observer.observe(element)
}

export function unwatchPlace(element: Element) {
  observer.unobserve(element)
  watchers.delete(element)
  ends.delete(element)
}
