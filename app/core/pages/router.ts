import { createRouter, createWebHashHistory } from 'vue-router'
import { hearFirstPage } from './firstPage.ts'

hearFirstPage(() => router.options.history)

/**
 * Addresses have the form "#!/tasks?filter=my". The table of screens is filled in by routes.ts, so that everything
 * below the screens can navigate without knowing them.
 */
export const router = createRouter({
  history: createWebHashHistory('/#!'),
  routes: [],
  /** A screen begins at its top, and shows the same place again when one comes back to it. */
  scrollBehavior: (to, from, left) => left ?? (to.path === from.path ? undefined : { top: 0 }),
})

/** The route part of the page's address: path and query. */
export const currentUrl = () => router.currentRoute.value.fullPath

/** An address that comes while the first page is still being opened has its turn afterwards: the router misses it. */
export function hearEarlyAddresses() {
  let latest: string | undefined
  const note = () => void (latest = window.location.hash.replace(/^#!?/, ''))
  window.addEventListener('hashchange', note)
  const follow = () => {
    window.removeEventListener('hashchange', note)
    if (latest !== undefined) void router.push(latest)
  }
  void router.isReady().then(follow, follow)
}
