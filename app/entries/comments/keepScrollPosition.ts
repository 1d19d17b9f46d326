const scrollEvents = ['wheel', 'pointerdown', 'keydown']
/** After this time, the layout is stable. */
const maxDurationMs = 2000

/**
 * Keeps an element where `show` has scrolled it until the user scrolls. Otherwise it would move, since rows above it
 * are still being rendered, and a closing panel restores the scroll position.
 */
export function keepInPlace(find: () => HTMLElement | null, show: (element: HTMLElement) => void): AbortController {
  const end = new AbortController()
  const { signal } = end
  const again = () => {
    const element = find()
    if (element) show(element)
  }
  const sizes = new ResizeObserver(again)
  for (let one = find(); one; one = one.parentElement) sizes.observe(one)
  signal.addEventListener('abort', () => sizes.disconnect())
  window.addEventListener('scroll', again, { signal })
  for (const move of scrollEvents) window.addEventListener(move, () => end.abort(), { signal, passive: true })
  setTimeout(() => end.abort(), maxDurationMs)
  return end
}
