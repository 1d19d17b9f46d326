import { afterPaint } from '@/core/afterPaint.ts'

/** Tells whether that took drawing. */
type Watcher = (isNear: boolean) => boolean

const watchers = new WeakMap<Element, Watcher>()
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
    for (const { target, isIntersecting } of entries) moved.set(target, isIntersecting)
    void tell()
  },
  // The second is for lists that scroll within the page.
  { rootMargin: '1000px 0px', scrollMargin: '1000px 0px' },
)

export function watchPlace(element: Element, watcher: Watcher) {
  watchers.set(element, watcher)
  observer.observe(element)
}

export function unwatchPlace(element: Element) {
  observer.unobserve(element)
  watchers.delete(element)
}
