import { createRouter, createWebHashHistory } from 'vue-router'
import { afterPaint } from './afterPaint.ts'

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

// The menu closes, a row is seen to be pressed: then the next screen may take its time.
router.beforeEach(async (_to, from) => void (from.matched.length && (await afterPaint())))

/** The route part of the page's address: path and query. */
export const currentUrl = () => router.currentRoute.value.fullPath
