import { ref } from 'vue'

export const inBackground = ref(document.hidden)

const callbacks = new Set<() => void>()

/** Calls `callback` whenever the app returns to the foreground. Returns the unsubscribe function. */
export function onResume(callback: () => void): () => void {
  callbacks.add(callback)
  return () => void callbacks.delete(callback)
}

function setHidden(hidden: boolean) {
  if (hidden === inBackground.value) return
  inBackground.value = hidden
  if (!hidden) callbacks.forEach(callback => callback())
}

// Native builds fire "pause" and "resume", browsers "visibilitychange". Browsers may also "resume" a page that is still
// hidden.
document.addEventListener('visibilitychange', () => setHidden(document.hidden))
document.addEventListener('pause', () => setHidden(true))
document.addEventListener('resume', () => setHidden(document.hidden))
