import { events } from '@/core/events.ts'
import { lastActive } from '@/core/session/lastActive.ts'
import { user } from '@/core/session/user.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import { inBackground } from '@/device/lifecycle.ts'
import { watch } from 'vue'
import { hidePage } from './hidePage.ts'

const minute = 60_000
/** So long, in milliseconds, a session goes on for what has yet to leave the device. */
const patience = 10_000
/** Shared by all tabs of this browser: who works in one of them stays signed in in the others. */
const store = localStorageCache('lastActive')
const stored = () => store.getItem<number>('') ?? 0

/**
 * Ends the session of whoever chose so, when nobody has touched the app for long enough, or when it was closed so long.
 * She may not come back to this device: what she has done without a connection is sent before.
 */
export function watchAutoLogout(sendAll: () => Promise<unknown>) {
  let isEnding = false

  async function logOutAfter(latest: number) {
    const minutes = Number(user.get()?.autoLogout ?? -1)
    if (minutes <= 0 || Date.now() - latest <= minutes * minute) return
    isEnding = true
    // Whoever holds the device by now reads nothing of hers, and does nothing in her name.
    const show = hidePage()
    await Promise.race([sendAll().catch(() => undefined), new Promise(done => setTimeout(done, patience))])
    void user.setLoggedOut().finally(() => {
      isEnding = false
      show()
    })
  }

  function check() {
    // Nor does she keep the session when she loads the page anew.
    if (isEnding || !user.isLoggedIn()) return
    const latest = Math.max(lastActive(), stored())
    store.setItem('', latest)
    void logOutAfter(latest)
  }

  const before = stored() || Date.now()
  events.once('sessionRestored', ({ data }) => data.waitFor(logOutAfter(before)))
  setInterval(check, minute)
  // A phone may end the app as soon as it is out of sight.
  watch(inBackground, check, { flush: 'sync' })
}
