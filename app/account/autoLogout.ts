import { events } from '@/core/events.ts'
import { lastActive } from '@/core/session/lastActive.ts'
import { user } from '@/core/session/user.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import { resumes } from '@/device/lifecycle.ts'

const minute = 60_000
/** Shared by all tabs of this browser: who works in one of them stays signed in in the others. */
const store = localStorageCache('lastActive')
const stored = () => store.getItem<number>('') ?? 0

function logOutAfter(latest: number) {
  const minutes = Number(user.get()?.autoLogout ?? -1)
  if (minutes > 0 && Date.now() - latest > minutes * minute) void user.setLoggedOut()
}

function check() {
  const latest = Math.max(lastActive(), stored())
  store.setItem('', latest)
  logOutAfter(latest)
}

/** Ends the session of whoever chose so, when nobody has touched the app for long enough, or when it was closed so long. */
export function watchAutoLogout() {
  const before = stored() || Date.now()
  events.once('sessionRestored', () => logOutAfter(before))
  setInterval(check, minute)
  resumes(check)
}
