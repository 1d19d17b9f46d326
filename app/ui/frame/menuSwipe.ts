import { onBeforeUnmount, onMounted } from 'vue'

const leastWay = 100
/** From here inwards, a swipe opens it. */
export const menuEdge = 40

interface Start {
  x: number
  y: number
  isOnPage: boolean
}

/** Whether something below the finger moves sideways itself, such as a wide table. */
function isScrolled(element: Element | null): boolean {
  return Boolean(element) && (element!.scrollLeft > 0 || isScrolled(element!.parentElement))
}

/** Whether a touch reaches the page: not where something lies over it, such as a dialog, nor while it is locked. */
function isOpen(element: Element | null): boolean {
  const page = document.getElementById('app')!
  return !page.inert && (page.contains(element) || Boolean(element?.contains(page)))
}

/** What a finger's way means for the side menu: in from the page's left edge opens it, to the left closes it. */
export function menuSwipe({ x, y, isOnPage }: Start, end: { x: number; y: number }): 'open' | 'close' | undefined {
  const way = end.x - x
  if (Math.abs(way) < leastWay || Math.abs(way) <= 3 * Math.abs(end.y - y)) return undefined
  if (way < 0) return 'close'
  return isOnPage && x <= menuEdge ? 'open' : undefined
}

/** Follows the finger for as long as the component lives. */
export function useMenuSwipe(change: (open: boolean) => void) {
  let start: Start | undefined

  function begin({ touches, target }: TouchEvent) {
    const [first, second] = touches
    const element = target instanceof Element ? target : null
    const isOnPage = isOpen(element) && !isScrolled(element)
    start = first && !second ? { x: first.clientX, y: first.clientY, isOnPage } : undefined
  }
  function end({ changedTouches: [last] }: TouchEvent) {
    const meant = start && last && menuSwipe(start, { x: last.clientX, y: last.clientY })
    start = undefined
    if (meant) change(meant === 'open')
  }
  const forget = () => (start = undefined)

  onMounted(() => {
    // Whatever takes a touch for itself, such as a slider, lets it get no further than there.
    window.addEventListener('touchstart', begin, { passive: true })
    window.addEventListener('touchend', end)
    window.addEventListener('touchcancel', forget)
  })
  onBeforeUnmount(() => {
    window.removeEventListener('touchstart', begin)
    window.removeEventListener('touchend', end)
    window.removeEventListener('touchcancel', forget)
  })
}
