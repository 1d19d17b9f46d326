import { router } from './pages/router.ts'

const patience = 3000

/** For what can wait until the first screen is drawn. */
export async function whenIdle(work: () => unknown) {
  await router.isReady()
  // Not every phone has it.
  if ('requestIdleCallback' in window) requestIdleCallback(() => work(), { timeout: patience })
  else setTimeout(work, patience / 10)
}
