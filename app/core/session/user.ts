import type { Id } from '@api/common.ts'
import type { LoginAnswer, LoginRequest, LogoutAnswer, RequiredStep, SessionUser } from '@api/account/session.ts'
import { deviceInformation } from '@/device/information.ts'
import { openInSystemBrowser } from '@/device/systemBrowser.ts'
import { shallowRef } from 'vue'
import { BrowserDetection, getDeviceId, message_broadcast } from '../device.ts'
import { appOS, appType, appVersion, webAppVersion } from '../environment.ts'
import { events } from '../events.ts'
import { getAreaURL } from '../house/entryTypes.ts'
import { quorls, type QuorlMember } from '../house/quorls.ts'
import { appHistory } from '../pages/appHistory.ts'
import { currentUrl, router } from '../pages/router.ts'
import { ajax } from '../requests/ajax.ts'
import { answerOf } from '../requests/refusal.ts'
import { forgetAnswers, localStorageCache } from '../store/localStorageCache.ts'
import { sameId } from '../text.ts'
import { language } from './language.ts'

/** The session as the device keeps it. */
export interface SessionSettings {
  stay_logged_in?: boolean
  user?: SessionUser
  sessionID?: string
  xsrf_token?: string
}

/** A text of section "user". */
export const sessionEnded = 'Your session has ended. Please sign in again.'

const root = localStorageCache()
const current = shallowRef<SessionUser | null>()
const loggedIn = shallowRef(false)

/** The screen on which a required step is taken. */
const stepUrl = (info: RequiredStep) => (info === 'reconfirmPrivacy' ? '/reconfirmPrivacy' : '/importantSettings')

/** Replaces the last parameter of this name in an address of the identity provider. */
export function replaceLastParameter(address: string, name: string, value: string): string {
  const at = address.lastIndexOf(`${name}=`)
  if (at < 0) return address
  const start = at + name.length + 1
  return address.slice(0, start) + value + address.slice(start).replace(/^[^&|()]*/, '')
}

/** With a password, or with the token of a single sign-on. Rejects with the reason as a text, or with the failed reply. */
async function login(name: string, password: string | null, stay: boolean, appToken?: string): Promise<LoginAnswer> {
  ajax.setCurrentQuorl('')
  const information = deviceInformation()
  const request: LoginRequest = {
    username: name,
    password,
    appToken,
    appType,
    version: appVersion,
    appOS,
    webAppVersion,
    manufacturer: information?.manufacturer,
    model: information?.model,
    deviceID: getDeviceId(information),
    browser: `${BrowserDetection.name()} ${BrowserDetection.major()}`,
    browserVersion: BrowserDetection.version(),
  }
  const asked = ajax('user/json-login').post<LoginAnswer>(request)
  // Whoever is refused hears of a newer app, too.
  const told = await asked.catch(answerOf<LoginAnswer>)
  if (user.checkIfOutDated(told)) void router.push(user.newVersionUrl(told))
  const answer = await asked
  if (!answer.user) throw 'Unkown error'

  user.setAuth(answer.sessionID ?? '', answer.user, stay, answer.xsrf_token)
  message_broadcast({ command: 'login', user: answer.user })
  user.update(answer.user)
  if (answer.info) await user.takeRequiredStep(answer.info)
  return { ...answer, user: current.value! }
}

const longestParting = 2000
const atMost = <T>(work: Promise<T>) =>
  Promise.race([work, new Promise<undefined>(late => setTimeout(late, longestParting))])

/** Tells that the session ends, and settles when what belongs to it here is gone. */
export function partFromSession(): Promise<unknown> {
  const parting: Promise<unknown>[] = []
  events.emit('logoutProcess', { waitFor: work => void parting.push(work) })
  return atMost(Promise.allSettled(parting))
}

/** The step that is being taken. */
let taking: Promise<void> | undefined
/** The same, laid over the page of somebody who is at work. */
const interrupting = shallowRef<RequiredStep>()

async function takeStep(info: RequiredStep) {
  const isTaken = new Promise<void>(done => void events.once('importantSettingsComplete', () => done()))
  if (loggedIn.value) {
    interrupting.value = info
    await isTaken
    interrupting.value = undefined
    return
  }
  const path = stepUrl(info)
  // Until it is taken, every other address leads back to it, and is where she lands afterwards.
  const stopLeading = router.beforeEach(to => {
    if ([path, '/logout'].includes(to.path)) return true
    if (!to.meta.open) appHistory.setStartupUrl(to.fullPath)
    return { path, replace: true }
  })
  // Of a screen that doesn't come, the router tells.
  router.push(path).catch(() => undefined)
  await isTaken
  stopLeading()
}

/** The next start begins with what the device knows: in her language, too. */
function keepRecord(record: Partial<SessionUser>) {
  const stored = user.getSettings()
  if (stored.user && user.isKept()) user.setSettings({ ...stored, user: { ...stored.user, ...record } })
}

/** A step has changed her language, her picture or her PIN, or somebody has made her an administrator. */
async function rereadRecord() {
  const answer = await ajax('user/sessionInfo.json', { quiet: true })
    .post<LoginAnswer>()
    .catch(() => undefined)
  // She may have signed out meanwhile.
  if (!answer?.user || !sameId(answer.user.ID, current.value?.ID)) return
  user.update(answer.user)
  keepRecord(answer.user)
}

/** The session: who is signed in, how it began, and how it ends. */
export const user = {
  login,

  get: () => current.value,
  isLoggedIn: () => loggedIn.value,

  set(record: SessionUser) {
    user.update(record)
    loggedIn.value = true
    language.addLanguage(record.language, 'user', 20)
  },
  update(fields: Partial<SessionUser>) {
    const next = { ...current.value, ...fields } as SessionUser
    const picture = next.image && `${next.image}?v=${next.lastChange ?? ''}`
    next.image30px = picture && ajax.fitImage(picture, 30, 30)
    next.image100px = picture && ajax.fitImage(picture, 100, 100)
    current.value = next
  },
  rereadRecord,
  /** Takes a fresh record of anybody into the directory, and into the session when it is one's own. */
  updateUser(record: Partial<QuorlMember> & { ID: Id }) {
    if (sameId(record.ID, current.value?.ID)) {
      user.set(record as SessionUser)
      keepRecord(record as SessionUser)
      language.followSession(current.value!)
      void language.updateCurrentLanguage()
    }
    for (const quorl of quorls.getArray()) {
      const member = quorl.users[record.ID]
      if (member) Object.assign(member, record)
    }
    events.emit('newUserLoaded', { userID: record.ID })
  },

  getSettings: () => root.getItem<SessionSettings>('settings') ?? {},
  setSettings: (settings: SessionSettings) => root.setItem('settings', settings, true),
  /** Whether the device still keeps the session of this page. Another tab may have ended it, or opened one of its own. */
  isKept: () => (user.getSettings().sessionID ?? null) === ajax.getSI(),

  /** Stores the session and lets every request carry it. */
  setAuth(sessionID: string, record: SessionUser, stay: boolean, xsrfToken?: string) {
    const kept = stay ? { stay_logged_in: true, user: record, sessionID } : { stay_logged_in: false }
    user.setSettings({ ...kept, xsrf_token: xsrfToken })
    ajax.setUID(record.ID)
    ajax.setCurrentQuorl(record.homequorlID)
    ajax.setSI(sessionID)
    if (xsrfToken) ajax.setXSRF(xsrfToken)
    events.emit('authComplete')
  },
  clearAuth() {
    const isKept = user.isKept()
    if (isKept) root.removeItem('settings')
    ajax.setUID(null)
    ajax.setCurrentQuorl('')
    ajax.setSI(null)
    ajax.setXSRF('')
    if (isKept && document.cookie) document.cookie = 'SI=; expires=Thu, 01 Jan 1970 00:00:01 GMT;'
  },

  /** The session begins where this person likes to begin, unless a link was opened. */
  startAt(record: SessionUser) {
    appHistory.startAs(record.ID)
    if (record.startingPage && record.startingPage !== 'home') {
      appHistory.setStartupUrlIfHome(getAreaURL(record.startingPage))
    }
  },
  /**
   * Waits until the step is taken; once for all who ask for it. Whoever is at work has it over her page, which stays as it
   * is; whoever is signing in is led to its screen.
   */
  takeRequiredStep: (info: RequiredStep) =>
    (taking ??= takeStep(info)
      .then(rereadRecord)
      .finally(() => (taking = undefined))),
  /** What lies over the page until then. */
  requiredStep: () => interrupting.value,

  /** Ends the session on the server and here; the page is loaded anew, so that nothing of it is left. */
  async setLoggedOut(parameters: Record<string, string | number | boolean> = {}): Promise<boolean> {
    if (!current.value) return false
    const userID = String(current.value.ID)
    const parted = partFromSession()
    appHistory.setStartupUrl('/home')
    const params = { appOS, appVersion, ...parameters }
    // On a bad line it arrives when this page is gone: nobody waits for it with her entries on the screen.
    const answering = parted.then(() => atMost(ajax('user/logout', { params, keepalive: true }).get<LogoutAnswer>()))
    quorls.set(null)
    loggedIn.value = false
    current.value = null
    const answer = await answering.catch(() => undefined)
    await forgetAnswers(userID)
    const left = user.checkLogoutRedirect(answer)
    events.emit('logoutComplete')
    language.resetLanguage()
    if (!left) user.reload()
    return true
  },
  /** The provider of a single sign-on logs out too, on a page of its own. Tells whether the app was left for it. */
  checkLogoutRedirect(answer?: LogoutAnswer): boolean {
    user.clearAuth()
    const address = answer?.logoutRedirect
    if (!address) return false
    if (appOS === 'browserapp') window.location.replace(address)
    else openInSystemBrowser(replaceLastParameter(address, 'returnto', 'stavora://oauth'))
    return true
  },
  /**
   * The server no longer knows this session. The page begins anew, unless it shows some of it and its person has signed in
   * again in another tab: then it goes on with that session, and true tells so.
   */
  endSession(ended: string | null = null): boolean {
    // Of several requests that were under way, the first has told so.
    if (ajax.getSI() && ajax.getSI() !== ended) return true
    const own = current.value
    const { user: next, sessionID = '', xsrf_token } = user.getSettings()
    if (own && next && !user.isKept()) {
      const isSame = sameId(next.ID, own.ID)
      if (isSame) {
        user.setAuth(sessionID, next, true, xsrf_token)
        user.update(next)
      } else events.emit('userChanged', { other: next })
      return isSame
    }
    const userID = ajax.getUID()
    // The page is on its way to the login screen already, and no longer where she was.
    if (!userID) return false
    const parted = partFromSession()
    user.clearAuth()
    events.emit('loginFailed', { reason: sessionEnded })
    void parted
      .then(() => forgetAnswers(String(userID)))
      .finally(() => {
        // She may have gone on meanwhile, and the first page may not be there yet.
        const isThere = own && router.currentRoute.value.matched.length
        appHistory.setStartupUrl(isThere ? currentUrl() : appHistory.getStartupUrl(), userID)
        user.reload(`?error=${encodeURIComponent(sessionEnded)}`)
      })
    return false
  },
  /** Begins again at the login screen, with an empty page in place of this one: she comes back to it, and leaves it once. */
  reload(query = '') {
    const address = `/${query}`
    function begin() {
      const { state } = window.history
      // The router hears nothing of it: until the new page is there, this one shows what it has shown.
      window.history.replaceState(state && { ...state, current: address }, '', `#!${address}`)
      window.location.reload()
    }
    // For a step back, or an address that is typed meanwhile, a browser gives the new page up.
    function insist(event: Event) {
      event.stopImmediatePropagation()
      begin()
    }
    window.addEventListener('popstate', insist, { capture: true })
    begin()
  },

  /** Whether the server knows a newer app for this system. */
  checkIfOutDated(answer?: LoginAnswer): boolean {
    if (!answer?.appVersions || appOS === 'browserapp') return false
    const newest = /android/i.test(navigator.userAgent) ? answer.appVersions.android : answer.appVersions.ios
    return newest > appVersion
  },

  newVersionUrl: (answer: LoginAnswer) => `/newVersion?forceUpdate=${answer.appVersions?.forceUpdate ?? ''}`,
}
