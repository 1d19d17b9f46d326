import { onBeforeUnmount, onMounted } from 'vue'

const minSwipePx = 100
/** A swipe opens the menu if it starts within this distance from the left edge, in pixels. */
export const menuEdgePx = 40

interface Start {
  x: number
  y: number
  isOnPage: boolean
}

/** Whether the finger is on something that is scrolled sideways itself, such as a wide table. */
function isScrolled(element: Element | null): boolean {
  if (!element) return false
  return element.scrollLeft > 0 || isScrolled(element.parentElement)
}

/** Whether a touch reaches the page: not if something covers it, such as a dialog, nor while it is inert. */
function isOpen(element: Element | null): boolean {
  const page = document.getElementById('app')!
  return !page.inert && (page.contains(element) || Boolean(element?.contains(page)))
}

/**
 * Returns what a swipe does with the side menu: from the left edge of the page it opens the menu, to the left it closes
 * it.
 */
export function menuSwipe({ x, y, isOnPage }: Start, end: { x: number; y: number }): 'open' | 'close' | undefined {
  const distanceX = end.x - x
  const distanceY = end.y - y
  const isLong = Math.abs(distanceX) >= minSwipePx
  const isSideways = Math.abs(distanceX) > 3 * Math.abs(distanceY)
  if (!isLong || !isSideways) return undefined
  if (distanceX < 0) return 'close'
  const isFromEdge = x <= menuEdgePx
  return isOnPage && isFromEdge ? 'open' : undefined
}

/** Detects swipes that open or close the menu, until the component is unmounted. */
export function useMenuSwipe(change: (open: boolean) => void) {
  let start: Start | undefined

  function begin({ touches, target }: TouchEvent) {
    const [firstFinger, secondFinger] = touches
    if (!firstFinger || secondFinger) {
      start = undefined
      return
    }
    const element = target instanceof Element ? target : null
    const isOnPage = isOpen(element) && !isScrolled(element)
    start = { x: firstFinger.clientX, y: firstFinger.clientY, isOnPage }
  }
  function end({ changedTouches: [finger] }: TouchEvent) {
    const action = start && finger && menuSwipe(start, { x: finger.clientX, y: finger.clientY })
    start = undefined
    if (action) change(action === 'open')
  }
  function cancel() {
    start = undefined
  }

  onMounted(() => {
    // Elements that handle touches themselves, such as a slider, don't let these events through.
    window.addEventListener('touchstart', begin, { passive: true })
    window.addEventListener('touchend', end)
    window.addEventListener('touchcancel', cancel)
  })
  onBeforeUnmount(() => {
    window.removeEventListener('touchstart', begin)
    window.removeEventListener('touchend', end)
    window.removeEventListener('touchcancel', cancel)
  })
}
