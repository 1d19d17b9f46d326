import { onBeforeUnmount, onMounted, ref, type ShallowRef } from 'vue'

/** Elements that are rendered together mostly have the same width, so start with the last one that was measured. */
let last = 0

/** Tracks the width of an element, in pixels. 0 until a first element has been measured. */
export function useWidth(element: Readonly<ShallowRef<HTMLElement | null>>) {
  const width = ref(last)
  const set = (value: number) => (width.value = last = value)
  const observer = new ResizeObserver(([entry]) => entry!.contentRect.width && set(entry!.contentRect.width))
  onMounted(() => {
    // Measure right away, so that the page has its full height before its scroll position is restored.
    if (!width.value) set(element.value!.clientWidth)
    observer.observe(element.value!)
  })
  onBeforeUnmount(() => observer.disconnect())
  return width
}
