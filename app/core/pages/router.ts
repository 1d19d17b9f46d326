import { createRouter, createWebHashHistory } from 'vue-router'
import { interceptFirstPage } from './firstPage.ts'

interceptFirstPage(() => router.options.history)

/**
 * Addresses have the form "#!/tasks?filter=my". The routes are added by routes.ts, so that lower layers can navigate
 * without importing any screens.
 */
export const router = createRouter({
  history: createWebHashHistory('/#!'),
  routes: [],
  /** A new page starts at the top; going back restores the scroll position. */
  scrollBehavior: (to, from, left) => left ?? (to.path === from.path ? undefined : { top: 0 }),
})

/** The route part of the page's address: path and query. */
export const currentUrl = () => router.currentRoute.value.fullPath

/**
 * Opens an address that the user entered while the first page was still loading, since the router misses that change.
 */
export function openEarlyAddress() {
  let latestAddress: string | undefined
  const storeAddress = () => void (latestAddress = window.location.hash.replace(/^#!?/, ''))
  window.addEventListener('hashchange', storeAddress)
  const openAddress = () => {
    window.removeEventListener('hashchange', storeAddress)
    if (latestAddress !== undefined) void router.push(latestAddress)
  }
  void router.isReady().then(openAddress, openAddress)
}
