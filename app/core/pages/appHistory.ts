import type { Id } from '@api/common.ts'
import { getCurrentScope, onScopeDispose, watch } from 'vue'
import { events } from '../events.ts'
import { readJson } from '../store/localStorageCache.ts'
import { guardFirstPage, nextHistoryStep } from './firstPage.ts'
import { router } from './router.ts'

/**
 * Closes an open layer, such as a dialog, instead of going back. Returns `false` if there was nothing to close: then
 * the next layer is asked.
 */
type BackHandler = () => boolean | void

const signInPages = ['/', '', '/user/forgotPWD', '/importantSettings', '/reconfirmPrivacy', '/newVersion', '/login']
const homeUrls = ['/', '/login', '', 'home', '/home']

interface Page {
  url: string
  /** Position in the browser's history; undefined if the browser doesn't have this page. */
  place?: number
}

const pagesKey = 'pages'
const startKey = 'start'

const backHandlers: BackHandler[] = []
let pages: Page[] = []
/**
 * The page on which the next session starts. `userID` is the user who was there: on a shared device, other users start
 * on their own start page.
 */
let start: { url: string; userID?: Id } = { url: '/home' }
/** How the browser itself is navigating: back, forward, or to an address that was typed. */
let browserStep: 'back' | 'forward' | 'typed' | undefined
/** The pages below the target, while the app goes back to a page that is missing in the browser's history. */
let pagesBelowTarget: Page[] | undefined

const withoutBang = (url: string) => url.replace(/^!/, '')
const isRoot = ({ url }: Page) => withoutBang(url) === '/'
const currentPosition = () => Number(window.history.state?.position)

/** Closes the topmost open layer. Returns false if there is none. */
function closeTopmost(): boolean {
  for (const handler of [...backHandlers].reverse()) {
    const hasClosed = handler() !== false
    if (hasClosed) return true
  }
  return false
}

/** Set while the browser returns to the current page, because its step back has only closed a layer. */
let returning: Promise<void> | undefined

function closeLayerForBrowser(): boolean {
  if (!closeTopmost()) return false
  returning = nextHistoryStep().then(() => void (returning = undefined))
  return true
}

/**
 * Returns the pages below the one that was reached:
 *
 * - by `goBack()`, although the browser's history lacks it: the pages below that one
 * - by a typed address, or a plain link: all pages. The address of the previous page counts as going back.
 * - by any other step: those with a lower position. The others are being replaced, or are ahead in the browser's
 *   history.
 */
function pagesBelow(url: string, position: number): Page[] {
  if (pagesBelowTarget) return pagesBelowTarget
  if (browserStep === 'typed') {
    // A link to the current page replaces it in the browser, but the router counts a new position. Without positions,
    // `goBack()` opens the pages below by their addresses.
    if (pages.at(-1)?.url === url) return pages.slice(0, -1).map(page => ({ url: page.url }))
    return pages.at(-2)?.url === url ? pages.slice(0, -2) : pages
  }
  const index = pages.findIndex(page => page.place! >= position)
  return index < 0 ? pages : pages.slice(0, index)
}

function recordPage(url: string) {
  const position = currentPosition()
  pages = [...pagesBelow(url, position), { url, place: position }]
}

/**
 * Reads from the session storage, which lasts as long as the tab. If it isn't available, going back and signing in lead
 * to the start page.
 */
function readStored<Value>(key: string): Value | null {
  try {
    return readJson<Value>(sessionStorage.getItem(key))
  } catch {
    return null
  }
}
function writeStored(key: string, value: unknown) {
  try {
    sessionStorage.setItem(key, JSON.stringify(value))
  } catch {
    // Ignore a missing storage: see `readStored()`.
  }
}

/** Restores the list of visited pages after a reload. */
function restore(url: string) {
  const storedPages = readStored<Page[]>(pagesKey)
  const last = storedPages?.at(-1)
  if (storedPages && last?.url === url && last.place === currentPosition()) pages = storedPages
}

const isSignInPage = (url: string) => signInPages.includes(url.split('?')[0] ?? '')

/** Subscribes to the router, and determines the start page from the current address. */
function install() {
  const url = window.location.hash.replace(/^#!?/, '')
  pages = [{ url: '/' }, { url: '/home' }]
  if (isSignInPage(url)) {
    // Continue with the stored start page: the user returns from their company's sign-in, or has reloaded the page.
    start = readStored(startKey) ?? start
  } else {
    start = { url }
    restore(url)
  }
  window.addEventListener('pagehide', () => writeStored(pagesKey, pages))
  events.on('loginComplete', () => writeStored(startKey, null))
  // The next user of this device must not learn where the previous one was.
  events.on('logoutComplete', () => void (pages = []))
  guardFirstPage(closeLayerForBrowser)
  router.options.history.listen((_to, _from, { direction }) => {
    browserStep = direction || 'typed'
  })
  // Like the app's own back button, the browser's one closes an open dialog or menu before it leaves the page.
  router.beforeEach(() => !(browserStep === 'back' && closeLayerForBrowser()))
  router.afterEach((to, _from, failure) => {
    if (!failure) recordPage(to.fullPath)
    browserStep = pagesBelowTarget = undefined
  })
}

/**
 * The app's own back stack. The browser's history isn't enough: it doesn't say which pages are below the current one,
 * no page can be inserted there, and it doesn't know about open dialogs. So `pages` lists all pages from the bottom to
 * the current one, each with its position in the browser's history, if it is there.
 *
 * The app's back button (`goBack()`) does the first of these that is possible:
 *
 * 1. It closes the topmost open layer, such as a dialog or the menu.
 * 2. If the previous page is in the browser's history, it goes back to that position.
 * 3. Otherwise it replaces the current page by the previous one. Example: the user opens the app with a link to an
 *    entry. Then the home page is below it in `pages`, but not in the browser's history.
 *
 * The browser's back button has already changed the address when the app notices. If a layer is open, that is closed,
 * and the router undoes the step, since `beforeEach` rejects it. `returning` lasts until then. On the first page, where
 * the step would leave the app, `firstPage.ts` does the same.
 */
export const appHistory = {
  install,

  /** Whether the page that is being opened is a step back or forward in the browser's history. */
  isHistoryStep: () => browserStep === 'back' || browserStep === 'forward',

  getStartupUrl: () => start.url,
  /** Sets the page on which the next session starts. `userID` is the user who was there, if anyone was signed in. */
  setStartupUrl(url: string, userID?: Id) {
    // Don't return to a page that is part of signing in or out.
    if (isSignInPage(url)) return
    start = { url, userID }
    writeStored(startKey, start)
  },
  /** Uses the user's own start page, unless the app was opened with a link to another page. */
  setStartupUrlIfHome(url: string) {
    if (homeUrls.includes(start.url)) start = { url }
  },
  /** If the stored start page belongs to another user, starts at the home page instead. */
  ignoreStartOfOtherUser(userID: Id) {
    if (start.userID && String(start.userID) !== String(userID)) start = { url: '/home' }
  },

  /** Removes the current page from the history, so that going back skips it. */
  forgetCurrentPage: () => void pages.pop(),
  /**
   * Returns the address of a visited page: 0 is the first one, -1 the current one. Returns false if there is no such
   * page.
   */
  get(index: number): string | false {
    const page = pages.at(index)
    return page ? withoutBang(page.url) : false
  },
  /** Inserts a page into the app's history. Position -1 puts it on top, -2 just below the top. */
  insert(url: string, position: number) {
    pages.splice(pages.length + position + 1, 0, { url: withoutBang(url) })
  },

  /**
   * Calls `handler` when the user goes back. The handler that was registered last is called first. Ends when the
   * returned function is called or the component is unmounted.
   */
  onBack(handler: BackHandler): () => void {
    backHandlers.push(handler)
    const release = () => {
      const at = backHandlers.lastIndexOf(handler)
      if (at >= 0) backHandlers.splice(at, 1)
    }
    if (getCurrentScope()) onScopeDispose(release)
    return release
  },

  /** Calls `close` when the user goes back while `isOpen` is true. The layer that was opened last closes first. */
  onBackWhile(isOpen: () => unknown, close: () => void) {
    watch(
      isOpen,
      (isOpenNow, _before, onCleanup) => {
        if (isOpenNow) onCleanup(appHistory.onBack(() => void close()))
      },
      { immediate: true, flush: 'sync' },
    )
  },

  /**
   * Does what the back button does. Returns true if it goes back, undefined if it has only closed an open layer such as
   * a dialog, and false if there is no previous page.
   */
  goBack(): boolean | undefined {
    if (closeTopmost()) return undefined
    const current = pages.at(-1)
    // Skip pages with the address of the current one.
    const previousIndex = pages.findLastIndex(({ url }) => url !== current?.url)
    const previous = pages[previousIndex]
    if (!current || !previous || isRoot(previous) || isRoot(current)) return false
    const openPrevious = () => {
      if (previous.place !== undefined) return router.go(previous.place - currentPosition())
      pagesBelowTarget = pages.slice(0, previousIndex)
      // Replace the current page: otherwise the browser's next step back would lead here again.
      void router.replace(previous.url)
    }
    // Closing a dialog with the browser's back button may also end this page. The browser is then still undoing its
    // step back, so wait until it has returned here.
    if (returning) void returning.then(openPrevious)
    else openPrevious()
    return true
  },
  /**
   * Leaves a finished form for `url`. If the form was opened from that page, goes back to it, so that it isn't in the
   * history twice.
   */
  async leaveFor(url: string) {
    const previous = pages.at(-2)
    if (previous?.url === url && previous.place !== undefined) router.go(previous.place - currentPosition())
    else await router.replace(url)
  },
}
