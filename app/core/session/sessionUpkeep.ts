import type { SessionUser } from '@api/account/session.ts'
import { resumes } from '@/device/lifecycle.ts'
import { webAppVersion } from '../environment.ts'
import { events } from '../events.ts'
import { quorlGlobals } from '../house/quorlGlobals.ts'
import { router } from '../pages/router.ts'
import { ajax } from '../requests/ajax.ts'
import { sameId } from '../text.ts'
import { initSession } from './initSession.ts'
import { loginProcess } from '../requests/loginProcess.ts'
import { whenIdle } from '../whenIdle.ts'
import { user } from './user.ts'

const minute = 60_000
/** Right after the login the lists are fresh anyway; what changes meanwhile is read when this is over. */
const settled = 15_000

/** Reads the directory again when the server says that it changed. */
async function followBaseData() {
  let isStale = false
  let isWaiting = true
  // A stored session asks for its lists only then, and they hold what was told before.
  events.once('sessionRestored', () => void whenIdle(() => (isStale = false)))
  await loginProcess
  async function rebuild() {
    isWaiting = true
    // It may change again while it is read.
    while (isStale && user.get()) {
      isStale = false
      void quorlGlobals.refresh()
      void user.rereadRecord()
      await initSession(user.get()!).catch(() => undefined)
    }
    isWaiting = false
  }
  events.on('cacheUpdated', ({ data }) => {
    if (!data.names.includes('baseData')) return
    isStale = true
    if (!isWaiting) void rebuild()
  })
  setTimeout(() => void rebuild(), settled)
}

/**
 * Another tab of this browser may sign in as someone else; two people can't share one storage. It may also be the one to
 * hear what is out of date, or where she has done what is required of her.
 */
function watchOtherTabs() {
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key !== 'message' || !newValue) return
    const message = JSON.parse(newValue) as { command?: string; user?: SessionUser; names?: string[] }
    if (message.command === 'cacheUpdated') return events.emit('cacheUpdated', { names: message.names ?? [] })
    if (message.command === 'stepTaken') return events.emit('importantSettingsComplete')
    if (message.command !== 'login' || !message.user?.ID) return
    const own = user.get()?.ID
    // Whoever waits at the login screen goes on from there with the new session.
    if (!own && ['/', '/login'].includes(router.currentRoute.value.path)) return user.reload()
    if (own && !sameId(message.user.ID, own)) events.emit('userChanged', { other: message.user })
  })
}

/** Tells the server once a day which build runs here. */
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
  setInterval(report, minute)
  resumes(report)
}

export function keepSession() {
  void followBaseData()
  watchOtherTabs()
  reportDaily()
}
