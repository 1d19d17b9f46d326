import { onBeforeUnmount, onMounted, ref, type ShallowRef } from 'vue'

/** Those that are drawn together are mostly as wide as each other: only the first has to be measured before it is drawn. */
let last = 0

/** How wide an element is; 0 until something like it is on the page. */
export function useWidth(element: Readonly<ShallowRef<HTMLElement | null>>) {
  const width = ref(last)
  const set = (value: number) => (width.value = last = value)
  const observer = new ResizeObserver(([entry]) => entry!.contentRect.width && set(entry!.contentRect.width))
  onMounted(() => {
    // Now, so that a page that one comes back to has its height before it is scrolled.
    if (!width.value) set(element.value!.clientWidth)
    observer.observe(element.value!)
  })
  onBeforeUnmount(() => observer.disconnect())
  return width
}
