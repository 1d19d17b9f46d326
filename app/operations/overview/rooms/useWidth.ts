import { onBeforeUnmount, onMounted, ref, type ShallowRef } from 'vue'

/** Elements that are rendered together mostly have the same width, so start with the last one that was measured. */
let lastWidth = 0

/** Tracks the width of an element, in pixels. 0 until a first element has been measured. */
export function useWidth(element: Readonly<ShallowRef<HTMLElement | null>>) {
  const width = ref(lastWidth)
  function setWidth(measuredWidth: number) {
    width.value = measuredWidth
    lastWidth = measuredWidth
  }
  const observer = new ResizeObserver(([entry]) => {
    const measuredWidth = entry!.contentRect.width
    // The width is 0 while the element is hidden.
    if (measuredWidth) setWidth(measuredWidth)
  })
  onMounted(() => {
    // Measure right away, so that the page has its full height before its scroll position is restored.
    if (!width.value) setWidth(element.value!.clientWidth)
    observer.observe(element.value!)
  })
  onBeforeUnmount(() => observer.disconnect())
  return width
}
