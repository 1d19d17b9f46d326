import type { SessionUser } from '@api/account/session.ts'
import { onResume } from '@/device/lifecycle.ts'
import { webAppVersion } from '../environment.ts'
import { events } from '../events.ts'
import { quorlGlobals } from '../org/quorlGlobals.ts'
import { router } from '../pages/router.ts'
import { ajax } from '../requests/ajax.ts'
import { sameId } from '../text.ts'
import { initSession } from './initSession.ts'
import { loginProcess } from '../requests/loginProcess.ts'
import { whenIdle } from '../whenIdle.ts'
import { user } from './user.ts'

const msPerMinute = 60_000
/**
 * Right after the login the lists are fresh anyway. Changes within this time (in milliseconds) are loaded when it is
 * over.
 */
const settlingTimeMs = 15_000

/** Reloads the directory when the server reports a change. */
async function followBaseData() {
  let isStale = false
  let isBlocked = true
  // A restored session requests its lists only when idle. They include all changes reported before.
  events.once('sessionRestored', () => void whenIdle(() => (isStale = false)))
  await loginProcess
  async function rebuild() {
    isBlocked = true
    // It may change again while it is being loaded.
    while (isStale && user.get()) {
      isStale = false
      void quorlGlobals.refresh()
      void user.reloadRecord()
      await initSession(user.get()!).catch(() => undefined)
    }
    isBlocked = false
  }
  events.on('cacheUpdated', ({ data }) => {
    if (!data.names.includes('baseData')) return
    isStale = true
    if (!isBlocked) void rebuild()
  })
  setTimeout(() => void rebuild(), settlingTimeMs)
}

/**
 * Handles messages from other tabs of this browser. Another user may have signed in there: both can't share one
 * storage. Other messages say which caches are outdated, or that the user has completed a required step.
 */
function watchOtherTabs() {
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key !== 'message' || !newValue) return
    const message = JSON.parse(newValue) as { command?: string; user?: SessionUser; names?: string[] }
    if (message.command === 'cacheUpdated') return events.emit('cacheUpdated', { names: message.names ?? [] })
    if (message.command === 'stepTaken') return events.emit('importantSettingsComplete')
    if (message.command !== 'login' || !message.user?.ID) return
    const ownID = user.get()?.ID
    // This tab still shows the login page: it continues with the new session.
    if (!ownID && ['/', '/login'].includes(router.currentRoute.value.path)) return user.reload()
    if (ownID && !sameId(message.user.ID, ownID)) events.emit('userChanged', { other: message.user })
  })
}

/** Reports once a day which build is running. */
function reportDaily() {
  const today = () => new Date().toISOString().slice(0, 10)
  let reported = today()
  const report = () => {
    if (reported === today() || !user.isLoggedIn()) return
    reported = today()
    ajax('user/sessionInfo.json', { quiet: true })
      .post({ webAppVersion })
      .catch(() => undefined)
  }
  setInterval(report, msPerMinute)
  onResume(report)
}

export function maintainSession() {
  void followBaseData()
  watchOtherTabs()
  reportDaily()
}
