import { onScopeDispose, readonly, ref } from 'vue'

/** Returns whether the window is wide enough to show the staff beside the rooms. */
export function useWideWindow() {
  const mediaQuery = matchMedia('(min-width: 1100px)')
  const isWide = ref(mediaQuery.matches)
  const update = () => {
    isWide.value = mediaQuery.matches
  }
  mediaQuery.addEventListener('change', update)
  onScopeDispose(() => mediaQuery.removeEventListener('change', update))
  return readonly(isWide)
}
