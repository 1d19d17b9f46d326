const userScrollEvents = ['wheel', 'pointerdown', 'keydown']
/** After this time, the layout is stable. */
const maxDurationMs = 2000

/**
 * Keeps an element where `show` has scrolled it until the user scrolls. Otherwise it would move, since rows above it
 * are still being rendered, and a closing panel restores the scroll position.
 */
export function keepInPlace(find: () => HTMLElement | null, show: (element: HTMLElement) => void): AbortController {
  const controller = new AbortController()
  const { signal } = controller
  const stop = () => controller.abort()
  function scrollBack() {
    const element = find()
    if (element) show(element)
  }

  // The element moves if any element around it changes its size.
  const resizeObserver = new ResizeObserver(scrollBack)
  for (let element = find(); element; element = element.parentElement) resizeObserver.observe(element)
  signal.addEventListener('abort', () => resizeObserver.disconnect())
  window.addEventListener('scroll', scrollBack, { signal })

  for (const userEvent of userScrollEvents) window.addEventListener(userEvent, stop, { signal, passive: true })
  setTimeout(stop, maxDurationMs)
  return controller
}
