import type { Id } from '@api/common.ts'
import { getCurrentScope, onScopeDispose, watch } from 'vue'
import { events } from '../events.ts'
import { readJson } from '../store/localStorageCache.ts'
import { guardFirstPage, nextStep } from './firstPage.ts'
import { router } from './router.ts'

/** Closes what is open and takes the step back for itself; `false` leaves the step to whoever stands below. */
type Closer = () => boolean | void

const startPages = ['/', '', '/user/forgotPWD', '/importantSettings', '/reconfirmPrivacy', '/newVersion', '/login']
const homeUrls = ['/', '/login', '', 'home', '/home']

interface Page {
  url: string
  /** Its number in the browser's own history, while it lies there. */
  place?: number
}

const pagesKey = 'pages'
const startKey = 'start'

const closers: Closer[] = []
let pages: Page[] = []
/** Where the next session begins. Where somebody was is for her alone: the next one at a shared phone begins at her own start. */
let start: { url: string; userID?: Id } = { url: '/home' }
/** The way the browser is going by itself, or to an address that was typed. */
let step: 'back' | 'forward' | 'typed' | undefined
/** While the app steps back to a page that the browser doesn't have: what lies below that page. */
let below: Page[] | undefined

const plain = (url: string) => url.replace(/^!/, '')
const isStart = ({ url }: Page) => plain(url) === '/'
const currentPlace = () => Number(window.history.state?.position)

function closeTopmost(): boolean {
  for (const closer of [...closers].reverse()) if (closer() !== false) return true
  return false
}

/** While the browser, which has stepped back by itself, is on its way again to the page that stays. */
let returning: Promise<void> | undefined

function closeForBrowser(): boolean {
  if (!closeTopmost()) return false
  returning = nextStep().then(() => void (returning = undefined))
  return true
}

/** The pages below the one that was reached. */
function pagesBelow(url: string, place: number): Page[] {
  if (below) return below
  if (step === 'typed') {
    // The browser doesn't count such an address, so the numbers of those below are no longer right.
    const others = pages.map(page => ({ url: page.url }))
    return others.at(-2)?.url === url ? others.slice(0, -2) : others
  }
  // Whoever replaces a page stays at its place.
  const known = step ? pages.findIndex(page => page.place === place) : pages.length - 1
  return pages[known]?.place === place ? pages.slice(0, known) : pages
}

function record(url: string) {
  const place = currentPlace()
  // A new page takes the place of those that one had gone back from.
  const others = pagesBelow(url, place).map(page => (page.place! >= place ? { url: page.url } : page))
  pages = [...others, { url, place }]
}

/** As long as the window is open. Without storage the way back leads to the start page, and so does signing in. */
function stored<Value>(key: string): Value | null {
  try {
    return readJson<Value>(sessionStorage.getItem(key))
  } catch {
    return null
  }
}
function store(key: string, value: unknown) {
  try {
    sessionStorage.setItem(key, JSON.stringify(value))
  } catch {
    // As above.
  }
}

/** After a reload the way back is still the same. */
function restore(url: string) {
  const left = stored<Page[]>(pagesKey)
  const last = left?.at(-1)
  if (left && last?.url === url && last.place === currentPlace()) pages = left
}

const isStartPage = (url: string) => startPages.includes(url.split('?')[0] ?? '')

/** Follows the router and decides from the page's address where the app starts. */
function install() {
  const url = window.location.hash.replace(/^#!?/, '')
  pages = [{ url: '/' }, { url: '/home' }]
  if (!isStartPage(url)) {
    start = { url }
    restore(url)
    // She comes back from her company's sign-in page, or has loaded ours anew.
  } else start = stored(startKey) ?? start
  window.addEventListener('pagehide', () => store(pagesKey, pages))
  events.on('loginComplete', () => store(startKey, null))
  // The next one at this device learns nothing of where somebody was.
  events.on('logoutComplete', () => void (pages = []))
  guardFirstPage(closeForBrowser)
  router.options.history.listen((_to, _from, { direction }) => {
    step = direction || 'typed'
  })
  // The browser's back button, too, closes what is open before it leaves the page.
  router.beforeEach(() => !(step === 'back' && closeForBrowser()))
  router.afterEach((to, _from, failure) => {
    if (!failure) record(to.fullPath)
    step = below = undefined
  })
}

/** The way back: the pages one came by, and whatever is open and can be closed first. */
export const appHistory = {
  install,

  /** Whether the page that is being opened lies behind or before this one. */
  isStepping: () => step === 'back' || step === 'forward',

  getStartupUrl: () => start.url,
  /** With the number of whoever was there, if anybody was signed in. */
  setStartupUrl(url: string, userID?: Id) {
    // Whoever is on her way in, or out again, is nowhere yet.
    if (isStartPage(url)) return
    start = { url, userID }
    store(startKey, start)
  },
  /** For the person's starting page, which must not replace a link that was opened. */
  setStartupUrlIfHome(url: string) {
    if (homeUrls.includes(start.url)) start = { url }
  },
  /** What somebody else has left is not where this person begins. */
  startAs(userID: Id) {
    if (start.userID && String(start.userID) !== String(userID)) start = { url: '/home' }
  },

  /** The current page will not be returned to. */
  forgetCurrentPage: () => void pages.pop(),
  /** From the bottom, or from the top for a negative index. */
  get(index: number): string | false {
    const page = pages.at(index)
    return page ? plain(page.url) : false
  },
  /** -1 puts the address on top, -2 just below the top. */
  insert(url: string, position: number | null = null) {
    const at = position === null ? pages.length : position < 0 ? pages.length + position + 1 : position
    pages.splice(at, 0, { url: plain(url) })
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

  /** The same for what opens and closes while its component stays, or opens further: what was opened last is asked first. */
  takesBackWhile(isOpen: () => unknown, close: () => void) {
    watch(isOpen, (now, _before, ended) => now && ended(appHistory.takesBack(() => void close())), {
      immediate: true,
      flush: 'sync',
    })
  },

  /** true: on the way back; undefined: something that was open took the step; false: there is nothing to go back to. */
  goBack(): boolean | undefined {
    if (closeTopmost()) return undefined
    const current = pages.at(-1)
    const at = pages.findLastIndex(({ url }) => url !== current?.url)
    const previous = pages[at]
    if (!current || !previous || isStart(previous) || isStart(current)) return false
    const go = () => {
      if (previous.place !== undefined) return router.go(previous.place - currentPlace())
      below = pages.slice(0, at)
      // In its place: the browser's next step would lead here again.
      void router.replace(previous.url)
    }
    // What the browser's step has closed may have been the last word of this page.
    if (returning) void returning.then(go)
    else go()
    return true
  },
  /** Ends a form that is done with: leads to that address, which is mostly the one where it was opened. */
  async leaveFor(url: string) {
    const previous = pages.at(-2)
    if (previous?.url === url && previous.place !== undefined) router.go(previous.place - currentPlace())
    else await router.replace(url)
  },
}
