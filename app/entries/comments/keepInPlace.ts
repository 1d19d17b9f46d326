/** What people scroll with. */
const ownMoves = ['wheel', 'pointerdown', 'keydown']
/** By then the screen has found its form. */
const settlingTime = 2000

/**
 * Keeps a part of the page where `show` puts it, unless the person moves on by herself: what stands above it is drawn in
 * steps, and a panel that closes puts the page back to where it was.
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
  for (const move of ownMoves) window.addEventListener(move, () => end.abort(), { signal, passive: true })
  setTimeout(() => end.abort(), settlingTime)
  return end
}
