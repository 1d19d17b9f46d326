import { ref } from 'vue'
import { resumes } from '@/device/lifecycle.ts'
import { renewServiceWorker } from '@/device/serviceWorker.ts'
import { lang } from '@/i18n/lang.ts'
import { events } from '../events.ts'
import { isOnline, whenOnlineAgain } from '../requests/network.ts'
import { user } from './user.ts'
import { router } from '../pages/router.ts'

const pause = 10 * 60_000
const justNow = 60_000
/** So long, in milliseconds, somebody who has tapped waits to hear whether there is one. */
const patience = 5000
const storageKey = 'renewed'

/** The app's own files in a page; none in one that somebody in between has sent, such as a wireless network. */
const filesOf = (page: ParentNode) =>
  [...page.querySelectorAll('script[src^="/static/"], link[rel="stylesheet"][href^="/static/"]')]
    .map(one => one.getAttribute('src') ?? one.getAttribute('href'))
    .join(' ')
const own = filesOf(document)

/** The server has a newer app than this page, and it is what opens next. */
const isThere = ref(false)

async function look() {
  if (isThere.value) return
  // With a query, the page comes from the server, and not from what the device keeps.
  const answer = await fetch(`/index.html?${Date.now()}`, { cache: 'no-store' })
  // No document of its own: Chrome never lets go of one that has the "text-scale" of this page.
  const page = document.createElement('template')
  page.innerHTML = await answer.text()
  const files = filesOf(page.content)
  if (!files || files === own) return
  await renewServiceWorker()
  isThere.value = true
}

/** Whether the page has just begun anew by itself. */
const hasBegun = () => Date.now() - Number(sessionStorage.getItem(storageKey)) < justNow

/** Not without a connection, which it may need, and not once more when that didn't help. */
const mayBegin = () => isThere.value && isOnline.value && !hasBegun() && !events.emit('renewing').defaultPrevented

function begin() {
  sessionStorage.setItem(storageKey, String(Date.now()))
  window.location.reload()
}

/** Whoever isn't remembered on this device would have to sign in again. */
const staysSignedIn = () => Boolean(user.getSettings().stay_logged_in)

/** A new version opens with the next screen, unless something would be lost by that. */
export const newVersion = {
  isThere,
  hasBegun,
  /** For whoever would lose something if it did so now. */
  whenItOpens: () =>
    staysSignedIn()
      ? lang.t('The new version opens when you go to the next page.', 'mobileApp')
      : lang.t('The new version opens when you sign in again.', 'mobileApp'),

  follow() {
    const lookAgain = () => void look().catch(() => undefined)
    setInterval(lookAgain, pause)
    resumes(lookAgain)
    whenOnlineAgain(lookAgain)
    events.once('loginComplete', lookAgain)
    router.afterEach((to, from, failure) => {
      const isLeft = !failure && from.matched.length > 0 && to.path !== from.path
      if (isLeft && staysSignedIn() && mayBegin()) begin()
    })
  },

  /**
   * For a screen whose file can't be had, as those of an old version may be gone, or for a part of the one that shows. Tells
   * whether it opens.
   */
  async opensInstead(address?: string): Promise<boolean> {
    await Promise.race([look().catch(() => undefined), new Promise(done => setTimeout(done, patience))])
    if (!mayBegin()) return false
    if (address) window.location.hash = `#!${address}`
    begin()
    return true
  },
}
