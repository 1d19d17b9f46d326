import { onScopeDispose, readonly, ref } from 'vue'

/** Returns whether the window is wide enough to show the staff beside the rooms. */
export function useWideWindow() {
  const window = matchMedia('(min-width: 1100px)')
  const isWide = ref(window.matches)
  const follow = () => (isWide.value = window.matches)
  window.addEventListener('change', follow)
  onScopeDispose(() => window.removeEventListener('change', follow))
  return readonly(isWide)
}
