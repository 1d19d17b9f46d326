import { onScopeDispose, ref } from 'vue'

/** How much of the page's foot a phone's keyboard covers, in pixels. */
export function useKeyboardEdge() {
  const covered = ref(0)
  const viewport = window.visualViewport
  if (!viewport) return covered
  const measure = () => {
    covered.value = Math.max(0, Math.round(window.innerHeight - viewport.height - viewport.offsetTop))
  }
  measure()
  for (const name of ['resize', 'scroll']) viewport.addEventListener(name, measure)
  onScopeDispose(() => {
    for (const name of ['resize', 'scroll']) viewport.removeEventListener(name, measure)
  })
  return covered
}
