type Watcher = (isNear: boolean) => void

const watchers = new WeakMap<Element, Watcher>()

/** One observer for all: near is what a quick flick of the thumb could bring into the window. */
const observer = new IntersectionObserver(
  entries => entries.forEach(entry => watchers.get(entry.target)?.(entry.isIntersecting)),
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
