import { onScopeDispose, ref } from 'vue'

/** Returns the height in pixels of the part of the page that a phone's keyboard covers. */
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
