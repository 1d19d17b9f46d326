import { getCurrentScope, onScopeDispose } from 'vue'
import { guardFirstPage } from './firstPage.ts'
import { router } from './router.ts'

/** Closes what is open and takes the step back for itself; `false` leaves the step to whoever stands below. */
type Closer = () => boolean | void

const startPages = ['/', '', '/user/forgotPWD', '/importantSettings', '/reconfirmPrivacy', '/newVersion', '/login']
const homeUrls = ['/', '/login', '', 'home', '/home']

const closers: Closer[] = []
let pages: string[] = []
let startupUrl = '/home'
/** The next arrival is a step back, by the app's own button or by the browser's. */
let steppingBack = false

const plain = (url: string) => url.replace(/^!/, '')
const isStart = (url: string | undefined) => url === undefined || plain(url) === '/'

function closeTopmost(): boolean {
  for (const closer of [...closers].reverse()) if (closer() !== false) return true
  return false
}

function record(url: string) {
  if (url === pages.at(-1)) return
  if (steppingBack && url === pages.at(-2)) pages.pop()
  else pages.push(url)
}

/** Follows the router and decides from the page's address where the app starts. */
function install() {
  const url = window.location.hash.replace(/^#!?/, '')
  if (!startPages.includes(url.split('?')[0] ?? '')) {
    startupUrl = url
    pages = ['/', '/home']
  }
  guardFirstPage(closeTopmost)
  router.options.history.listen((_to, _from, { direction }) => {
    steppingBack = direction === 'back'
  })
  // The browser's back button, too, closes what is open before it leaves the page.
  router.beforeEach(() => !(steppingBack && closeTopmost()))
  router.afterEach((to, _from, failure) => {
    if (!failure) record(to.fullPath)
    steppingBack = false
  })
}

/** The way back: the pages one came by, and whatever is open and can be closed first. */
export const appHistory = {
  install,

  getStartupUrl: () => startupUrl,
  setStartupUrl: (url: string) => void (startupUrl = url),
  /** For the person's starting page, which must not replace a link that was opened. */
  setStartupUrlIfHome(url: string) {
    if (homeUrls.includes(startupUrl)) startupUrl = url
  },

  /** The current page will not be returned to. */
  forgetCurrentPage: () => void pages.pop(),
  /** From the bottom, or from the top for a negative index. */
  get(index: number): string | false {
    const url = pages.at(index)
    return url === undefined ? false : plain(url)
  },
  /** -1 puts the address on top, -2 just below the top. */
  insert(url: string, position: number | null = null) {
    const at = position === null ? pages.length : position < 0 ? pages.length + position + 1 : position
    pages.splice(at, 0, plain(url))
  },

  /** Until it is released, or its component ends, this one is asked first when someone goes back. */
  takesBack(closer: Closer): () => void {
    closers.push(closer)
    const release = () => {
      const at = closers.lastIndexOf(closer)
      if (at >= 0) closers.splice(at, 1)
    }
    if (getCurrentScope()) onScopeDispose(release)
    return release
  },

  /** true: on the way back; undefined: something that was open took the step; false: there is nothing to go back to. */
  goBack(): boolean | undefined {
    if (closeTopmost()) return undefined
    const previous = pages.at(-2)
    if (previous === undefined || isStart(previous) || isStart(pages.at(-1))) return false
    // The browser's own history stays in step wherever its previous page is the same.
    if (window.history.state?.back === previous) router.back()
    else {
      steppingBack = true
      void router.push(previous)
    }
    return true
  },
}
