import type { Id } from '@api/common.ts'
import type { LoginAnswer, LoginRequest, LogoutAnswer, RequiredStep, SessionUser } from '@api/account/session.ts'
import { deviceInformation } from '@/device/information.ts'
import { openInSystemBrowser } from '@/device/systemBrowser.ts'
import { shallowRef } from 'vue'
import { BrowserDetection, getDeviceId, message_broadcast } from '../device.ts'
import { appOS, appType, appVersion, webAppVersion } from '../environment.ts'
import { events } from '../events.ts'
import { getAreaURL } from '../org/entryTypes.ts'
import { quorls, type QuorlMember } from '../org/quorls.ts'
import { appHistory } from '../pages/appHistory.ts'
import { currentUrl, router } from '../pages/router.ts'
import { ajax } from '../requests/ajax.ts'
import { errorBody } from '../requests/errors.ts'
import { deleteCachedResponses, localStorageCache } from '../store/localStorageCache.ts'
import { loginStore } from '../store/loginStore.ts'
import { sameId } from '../text.ts'
import { language } from './language.ts'

/** The session as it is stored on the device. */
export interface SessionSettings {
  stay_logged_in?: boolean
  user?: SessionUser
  sessionID?: string
  xsrf_token?: string
}

/** Translation key of the section "user". */
export const sessionEnded = 'Your session has ended. Please sign in again.'

const deviceStore = localStorageCache()
const current = shallowRef<SessionUser | null>()
const loggedIn = shallowRef(false)

/**
 * Returns the page of a step that the user has to complete before continuing, such as confirming the privacy policy.
 */
const requiredStepUrl = (info: RequiredStep) =>
  info === 'reconfirmPrivacy' ? '/reconfirmPrivacy' : '/importantSettings'

/** Replaces the last parameter of this name in a URL of the identity provider. */
export function replaceLastParameter(address: string, name: string, value: string): string {
  const at = address.lastIndexOf(`${name}=`)
  if (at < 0) return address
  const start = at + name.length + 1
  return address.slice(0, start) + value + address.slice(start).replace(/^[^&|()]*/, '')
}

/**
 * Signs in with a password, or with the token of a single sign-on. Rejects with the reason as text, or with the failed
 * request.
 */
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
  const loginRequest = ajax('user/json-login').post<LoginAnswer>(request)
  // Even a rejected login may report a newer version of the app.
  const responseBody = await loginRequest.catch(errorBody<LoginAnswer>)
  if (user.checkIfOutDated(responseBody)) void router.push(user.newVersionUrl(responseBody))
  const response = await loginRequest
  if (!response.user) throw 'Unkown error'

  user.setAuth(response.sessionID ?? '', response.user, stay, response.xsrf_token)
  // Don't wait for the required step: the user may close the app before completing it.
  loginStore.setProtectedItem('name', name)
  message_broadcast({ command: 'login', user: response.user })
  user.update(response.user)
  if (response.info) await user.completeRequiredStep(response.info)
  return { ...response, user: current.value! }
}

const maxCleanupMs = 2000
const withTimeLimit = <T>(work: Promise<T>) =>
  Promise.race([work, new Promise<undefined>(late => setTimeout(late, maxCleanupMs))])

/** Announces that the session ends. Resolves when its data on this device has been cleaned up, or after two seconds. */
export function cleanUpSession(): Promise<unknown> {
  const cleanups: Promise<unknown>[] = []
  events.emit('logoutProcess', { waitFor: work => void cleanups.push(work) })
  return withTimeLimit(Promise.allSettled(cleanups))
}

let stepInProgress: Promise<void> | undefined
/** The required step that is shown over the current page, because the user was already signed in. */
const overlaidStep = shallowRef<RequiredStep>()

/**
 * Continues with the session that another tab has stored. Returns false if it belongs to another user: then other parts
 * of the app end this page.
 */
function continueWithOtherTab(currentUser: SessionUser, storedUser: SessionUser, session: SessionSettings): boolean {
  if (!sameId(storedUser.ID, currentUser.ID)) {
    events.emit('userChanged', { other: storedUser })
    return false
  }
  user.setAuth(session.sessionID ?? '', storedUser, true, session.xsrf_token)
  user.update(storedUser)
  return true
}

/** Ends the session on this device, and reloads the page with the login. */
function returnToLogin(currentUser: SessionUser | null | undefined) {
  const userID = ajax.getUID()
  // Without a user, the page is already on its way to the login, so its URL isn't the one to return to.
  if (!userID) return
  const cleanedUp = cleanUpSession()
  user.clearAuth()
  events.emit('loginFailed', { reason: sessionEnded })
  void cleanedUp
    .then(() => deleteCachedResponses(String(userID)))
    .finally(() => {
      // After the login, return to the current page, since the user may have opened another one in the meantime. If the
      // first page isn't loaded yet, keep its URL.
      const isPageLoaded = currentUser && router.currentRoute.value.matched.length
      appHistory.setStartupUrl(isPageLoaded ? currentUrl() : appHistory.getStartupUrl(), userID)
      user.reload(`?error=${encodeURIComponent(sessionEnded)}`)
    })
}

/** Shows a required step until the user has completed it. */
async function completeStep(info: RequiredStep) {
  const isCompleted = new Promise<void>(done => void events.once('importantSettingsComplete', () => done()))
  if (loggedIn.value) {
    overlaidStep.value = info
    await isCompleted
    overlaidStep.value = undefined
    return
  }
  const path = requiredStepUrl(info)
  // Until the step is completed, every other page redirects to it. The page that was requested last opens afterwards.
  const removeRedirect = router.beforeEach(to => {
    if ([path, '/logout'].includes(to.path)) return true
    if (!to.meta.open) appHistory.setStartupUrl(to.fullPath)
    return { path, replace: true }
  })
  // The router itself reports a page that can't be loaded.
  router.push(path).catch(() => undefined)
  await isCompleted
  removeRedirect()
}

/** Updates the stored user record: the next start uses it, for example to choose the language. */
function storeRecord(record: Partial<SessionUser>) {
  const stored = user.getSettings()
  if (stored.user && user.isStored()) user.setSettings({ ...stored, user: { ...stored.user, ...record } })
}

/**
 * Reloads the user record: a required step may have changed the language, picture or PIN, or an administrator the
 * user's role.
 */
async function reloadRecord() {
  const response = await ajax('user/sessionInfo.json', { quiet: true })
    .post<LoginAnswer>()
    .catch(() => undefined)
  // The user may have signed out in the meantime.
  if (!response?.user || !sameId(response.user.ID, current.value?.ID)) return
  user.update(response.user)
  storeRecord(response.user)
  language.followSession(response.user)
}

/** The session: who is signed in, how it starts, and how it ends. */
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
  reloadRecord,
  /** Updates a user in the directory, and in the session if it is the signed-in user. */
  updateUser(record: Partial<QuorlMember> & { ID: Id }) {
    if (sameId(record.ID, current.value?.ID)) {
      user.set(record as SessionUser)
      storeRecord(record as SessionUser)
      language.followSession(current.value!)
      void language.updateCurrentLanguage()
    }
    for (const quorl of quorls.getArray()) {
      const member = quorl.users[record.ID]
      if (member) Object.assign(member, record)
    }
    events.emit('newUserLoaded', { userID: record.ID })
  },

  getSettings: () => deviceStore.getItem<SessionSettings>('settings') ?? {},
  setSettings: (settings: SessionSettings) => deviceStore.setProtectedItem('settings', settings),
  /** Whether the device still stores the session of this page. Another tab may have ended it, or started its own. */
  isStored: () => (user.getSettings().sessionID ?? null) === ajax.getSI(),

  /** Stores the session, and adds it to all requests. */
  setAuth(sessionID: string, record: SessionUser, stay: boolean, xsrfToken?: string) {
    const storedSession = stay ? { stay_logged_in: true, user: record, sessionID } : { stay_logged_in: false }
    user.setSettings({ ...storedSession, xsrf_token: xsrfToken })
    ajax.setUID(record.ID)
    ajax.setCurrentQuorl(record.homequorlID)
    ajax.setSI(sessionID)
    if (xsrfToken) ajax.setXSRF(xsrfToken)
    events.emit('authComplete')
  },
  clearAuth() {
    const isKept = user.isStored()
    if (isKept) deviceStore.removeItem('settings')
    ajax.setUID(null)
    ajax.setCurrentQuorl('')
    ajax.setSI(null)
    ajax.setXSRF('')
    if (isKept && document.cookie) document.cookie = 'SI=; expires=Thu, 01 Jan 1970 00:00:01 GMT;'
  },

  /** Starts the session on the user's preferred page, unless a link was opened. */
  startAt(record: SessionUser) {
    appHistory.ignoreStartOfOtherUser(record.ID)
    if (record.startingPage && record.startingPage !== 'home') {
      appHistory.setStartupUrlIfHome(getAreaURL(record.startingPage))
    }
  },
  /**
   * Resolves when the user has completed the required step; simultaneous calls share one. During the login, the step is
   * a page of its own. If the user is already signed in, it is shown over the current page, which stays as it is.
   */
  completeRequiredStep: (info: RequiredStep) =>
    (stepInProgress ??= completeStep(info)
      .then(reloadRecord)
      .finally(() => (stepInProgress = undefined))),
  /** The step that is currently shown over the page. */
  requiredStep: () => overlaidStep.value,

  /**
   * Ends the session on the server and on this device. Then the page is reloaded, so that no data is left in memory.
   */
  async setLoggedOut(parameters: Record<string, string | number | boolean> = {}): Promise<boolean> {
    if (!current.value) return false
    const userID = String(current.value.ID)
    const cleanedUp = cleanUpSession()
    appHistory.setStartupUrl('/home')
    const params = { appOS, appVersion, ...parameters }
    // On a slow connection, the request arrives after the page is gone (`keepalive`). Don't keep the user's entries on
    // the screen until then.
    const answering = cleanedUp.then(() =>
      withTimeLimit(ajax('user/logout', { params, keepalive: true }).get<LogoutAnswer>()),
    )
    quorls.set(null)
    loggedIn.value = false
    current.value = null
    const response = await answering.catch(() => undefined)
    await deleteCachedResponses(userID)
    const isRedirected = user.checkLogoutRedirect(response)
    events.emit('logoutComplete')
    language.resetLanguage()
    if (!isRedirected) user.reload()
    return true
  },
  /**
   * With a single sign-on, the identity provider logs the user out on its own page. Returns true if the app was left
   * for that.
   */
  checkLogoutRedirect(response?: LogoutAnswer): boolean {
    user.clearAuth()
    const address = response?.logoutRedirect
    if (!address) return false
    if (appOS === 'browserapp') window.location.replace(address)
    else openInSystemBrowser(replaceLastParameter(address, 'returnto', 'stavora://oauth'))
    return true
  },
  /**
   * Handles a session that the server no longer knows. Usually this reloads the page. But if the page shows entries,
   * and the same user has signed in again in another tab, it continues with that session and returns true.
   */
  endSession(endedSessionID: string | null = null): boolean {
    // Several requests may fail because the same session has ended. The first one has already replaced it.
    const currentSessionID = ajax.getSI()
    if (currentSessionID && currentSessionID !== endedSessionID) return true

    const currentUser = current.value
    const storedSession = user.getSettings()
    const { user: storedUser } = storedSession
    if (currentUser && storedUser && !user.isStored()) {
      return continueWithOtherTab(currentUser, storedUser, storedSession)
    }
    returnToLogin(currentUser)
    return false
  },
  /**
   * Restarts the app at the login page. It replaces the current page in the browser's history, so a single step back
   * leaves it.
   */
  reload(query = '') {
    const address = `/${query}`
    function begin() {
      const { state } = window.history
      // Change the URL without the router, so that this page stays as it is until the new one is loaded.
      window.history.replaceState(state && { ...state, current: address }, '', `#!${address}`)
      window.location.reload()
    }
    // A browser cancels the reload if the user goes back or enters an address meanwhile. So start it again.
    function reloadAgain(event: Event) {
      event.stopImmediatePropagation()
      begin()
    }
    window.addEventListener('popstate', reloadAgain, { capture: true })
    begin()
  },

  /** Whether the server knows a newer version of the app for this system. */
  checkIfOutDated(response?: LoginAnswer): boolean {
    if (!response?.appVersions || appOS === 'browserapp') return false
    const newest = /android/i.test(navigator.userAgent) ? response.appVersions.android : response.appVersions.ios
    return newest > appVersion
  },

  newVersionUrl: (response: LoginAnswer) => `/newVersion?forceUpdate=${response.appVersions?.forceUpdate ?? ''}`,
}
