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
 * Time in milliseconds after the login during which reported changes aren't loaded yet: the lists were just loaded.
 * They are loaded when the time is over.
 */
const settlingTimeMs = 15_000

/** Reloads the directory of users and groups when the server reports a change. */
async function followBaseData() {
  /** Whether the directory has changed since it was last requested. */
  let isStale = false
  /** Whether reported changes have to wait: until the app has settled, and during a rebuild. */
  let isBlocked = true
  // After a restart of the app, the lists are requested only when it is idle. They then include all changes reported
  // before.
  events.once('sessionRestored', () => void whenIdle(() => (isStale = false)))
  await loginProcess
  async function rebuild() {
    isBlocked = true
    // Load the session again if it changes while it is being loaded.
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
 * Handles messages from other tabs of this browser. If another user has signed in there, this tab must not go on, since
 * both share the browser's storage. Other messages report outdated caches, or that the user has completed a required
 * step.
 */
function watchOtherTabs() {
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key !== 'message' || !newValue) return
    const message = JSON.parse(newValue) as { command?: string; user?: SessionUser; names?: string[] }
    switch (message.command) {
      case 'cacheUpdated':
        events.emit('cacheUpdated', { names: message.names ?? [] })
        break
      case 'stepTaken':
        events.emit('importantSettingsComplete')
        break
      case 'login':
        if (message.user?.ID) handleLoginInOtherTab(message.user)
    }
  })
}

function handleLoginInOtherTab(signedInUser: SessionUser) {
  const ownID = user.get()?.ID
  if (ownID) {
    if (!sameId(signedInUser.ID, ownID)) events.emit('userChanged', { other: signedInUser })
    return
  }
  // If this tab still shows the login page, continue with the session of the other tab.
  if (['/', '/login'].includes(router.currentRoute.value.path)) user.reload()
}

/** Sends a request once a day, so that the server knows which build of the app is running. */
function reportDaily() {
  const today = () => new Date().toISOString().slice(0, 10)
  let lastReportDay = today()
  const report = () => {
    if (lastReportDay === today() || !user.isLoggedIn()) return
    lastReportDay = today()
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
