import { router } from './pages/router.ts'

const idleTimeoutMs = 3000

/** Runs work that can wait until the first page is rendered. */
export async function whenIdle(work: () => unknown) {
  await router.isReady()
  // Not every browser supports it.
  if ('requestIdleCallback' in window) requestIdleCallback(() => work(), { timeout: idleTimeoutMs })
  else setTimeout(work, idleTimeoutMs / 10)
}
