import { createRouter, createWebHashHistory } from 'vue-router'

/**
 * Addresses have the form "#!/tasks?filter=my". The table of screens is filled in by routes.ts, so that everything
 * below the screens can navigate without knowing them.
 */
export const router = createRouter({ history: createWebHashHistory('/#!'), routes: [] })

/** The route part of the page's address: path and query. */
export const currentUrl = () => router.currentRoute.value.fullPath
