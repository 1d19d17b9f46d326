import { events } from '@/core/events.ts'
import { lastActive } from '@/core/session/lastActive.ts'
import { user } from '@/core/session/user.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import { inBackground } from '@/device/lifecycle.ts'
import { watch } from 'vue'
import { hidePage } from './hidePage.ts'

const msPerMinute = 60_000
/** How long the logout waits for pending changes to be sent. */
const sendTimeoutMs = 10_000
/** Time of the last activity, shared by all tabs: using one tab keeps the others signed in. */
const store = localStorageCache('lastActive')
const storedActivity = () => store.getItem<number>('') ?? 0

/**
 * Logs the user out after the inactivity time set in their profile, even if the app was closed meanwhile. Sends pending
 * changes first, since the user may never return to this device.
 */
export function watchAutoLogout(sendAll: () => Promise<unknown>) {
  let isEnding = false

  async function logOutAfter(lastActivity: number) {
    const maxIdleMinutes = Number(user.get()?.autoLogout ?? -1)
    const isDisabled = maxIdleMinutes <= 0
    const idleMs = Date.now() - lastActivity
    if (isDisabled || idleMs <= maxIdleMinutes * msPerMinute) return
    isEnding = true
    // Another person may hold the device by now: hide the page until the session has ended.
    const showPage = hidePage()
    await Promise.race([sendAll().catch(() => undefined), new Promise(done => setTimeout(done, sendTimeoutMs))])
    void user.setLoggedOut().finally(() => {
      isEnding = false
      showPage()
    })
  }

  function check() {
    // Don't store new activity while logging out: a reload must not revive the session.
    if (isEnding || !user.isLoggedIn()) return
    const latest = Math.max(lastActive(), storedActivity())
    store.setItem('', latest)
    void logOutAfter(latest)
  }

  const previousActivity = storedActivity() || Date.now()
  events.once('sessionRestored', ({ data }) => data.waitFor(logOutAfter(previousActivity)))
  setInterval(check, msPerMinute)
  // Check synchronously, since a phone may kill the app as soon as it is in the background.
  watch(inBackground, check, { flush: 'sync' })
}
