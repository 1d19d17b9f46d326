import { ref } from 'vue'
import { onResume } from '@/device/lifecycle.ts'
import { updateServiceWorker } from '@/device/serviceWorker.ts'
import { lang } from '@/i18n/lang.ts'
import { events } from '../events.ts'
import { isOnline, whenOnlineAgain } from '../requests/network.ts'
import { user } from './user.ts'
import { router } from '../pages/router.ts'

const checkIntervalMs = 10 * 60_000
const minReloadIntervalMs = 60_000
/** Maximum time in milliseconds that users wait for the version check after a tap. */
const maxWaitMs = 5000
const storageKey = 'renewed'

/**
 * Returns the app's own files that an HTML page refers to. Empty if the page isn't from the server but, for example,
 * from the login of a Wi-Fi network.
 */
const filesOf = (page: ParentNode) =>
  [...page.querySelectorAll('script[src^="/static/"], link[rel="stylesheet"][href^="/static/"]')]
    .map(element => element.getAttribute('src') ?? element.getAttribute('href'))
    .join(' ')
const ownFiles = filesOf(document)

/** Whether the server has a newer version of the app. Reloading the page opens it. */
const isAvailable = ref(false)

async function checkForVersion() {
  if (isAvailable.value) return
  // With a query, the page comes from the server instead of the service worker's cache.
  const response = await fetch(`/index.html?${Date.now()}`, { cache: 'no-store' })
  // Parse the page into a template, not into a separate document: Chrome never frees a document that has this page's
  // "text-scale" setting.
  const page = document.createElement('template')
  page.innerHTML = await response.text()
  const files = filesOf(page.content)
  if (!files || files === ownFiles) return
  await updateServiceWorker()
  isAvailable.value = true
}

/** Whether the page has just been reloaded for a new version. */
const wasJustReloaded = () => Date.now() - Number(sessionStorage.getItem(storageKey)) < minReloadIntervalMs

/**
 * Whether the page can be reloaded now. Not while offline, since the new version may need a connection, and not right
 * after a reload that didn't bring the new version.
 */
const canReload = () =>
  isAvailable.value && isOnline.value && !wasJustReloaded() && !events.emit('renewing').defaultPrevented

function reloadPage() {
  sessionStorage.setItem(storageKey, String(Date.now()))
  window.location.reload()
}

/** Whether the user stays signed in after a reload. */
const staysSignedIn = () => Boolean(user.getSettings().stay_logged_in)

/** Opens a new version of the app when the user goes to another page, unless something would be lost by reloading. */
export const newVersion = {
  isAvailable,
  hasBegun: wasJustReloaded,
  /**
   * Returns a message that says when the new version opens. It isn't opened at once if reloading would discard the
   * user's input.
   */
  whenItOpensText: () =>
    staysSignedIn()
      ? lang.t('The new version opens when you go to another page.', 'mobileApp')
      : lang.t('The new version opens when you sign in again.', 'mobileApp'),

  follow() {
    const checkAgain = () => void checkForVersion().catch(() => undefined)
    setInterval(checkAgain, checkIntervalMs)
    onResume(checkAgain)
    whenOnlineAgain(checkAgain)
    events.once('loginComplete', checkAgain)
    router.afterEach((to, from, failure) => {
      const isLeft = !failure && from.matched.length > 0 && to.path !== from.path
      if (isLeft && staysSignedIn() && canReload()) reloadPage()
    })
  },

  /**
   * Call this when the file of a page, or of a part of it, can't be loaded: after an update, the server may no longer
   * have the old files. Resolves with true if the new version opens instead.
   */
  async openInstead(address?: string): Promise<boolean> {
    await Promise.race([checkForVersion().catch(() => undefined), new Promise(done => setTimeout(done, maxWaitMs))])
    if (!canReload()) return false
    if (address) window.location.hash = `#!${address}`
    reloadPage()
    return true
  },
}
