import { ref } from 'vue'

/** Set while the app isn't in front. */
export const inBackground = ref(document.hidden)

const waiting = new Set<() => void>()

/** Calls back each time the app comes to the front again. */
export function resumes(callback: () => void): () => void {
  waiting.add(callback)
  return () => void waiting.delete(callback)
}

function change(hidden: boolean) {
  if (hidden === inBackground.value) return
  inBackground.value = hidden
  if (!hidden) waiting.forEach(callback => callback())
}

// Phones send "pause" and "resume", browsers tell whether the page can be seen. They also "resume" one that nobody sees.
document.addEventListener('visibilitychange', () => change(document.hidden))
document.addEventListener('pause', () => change(true))
document.addEventListener('resume', () => change(document.hidden))
