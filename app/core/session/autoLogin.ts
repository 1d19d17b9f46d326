import type { LoginAnswer } from '@api/account/session.ts'
import { events } from '../events.ts'
import { router } from '../pages/router.ts'
import { ajax } from '../requests/ajax.ts'
import { errorBody } from '../requests/errors.ts'
import { initSession } from './initSession.ts'
import { user, type SessionSettings } from './user.ts'

type SessionCheck = LoginAnswer | 'ended' | undefined

/** Checks the stored session on the server. Returns undefined if the server doesn't respond. */
async function checkSession(): Promise<SessionCheck> {
  const response = await ajax('user/sessionInfo.json')
    .post<LoginAnswer>()
    .catch(failure => (errorBody<LoginAnswer>(failure).user === false ? 'ended' : undefined))
  // Show progress only if the user is still waiting: with cached lists, the session is restored long before this
  // response.
  if (!user.isLoggedIn()) events.emit('loginProgress', { set: 40 })
  return response
}

/** Handles the response to the check of a restored session. */
async function handleCheck(stored: SessionSettings, response: SessionCheck) {
  // The user has signed out in the meantime, and stays signed out.
  if (!user.get()) return
  if (response === 'ended') return void user.endSession(stored.sessionID)
  // Another tab may have signed in as a different user in the meantime.
  if (!response?.user || !user.isStored()) return
  user.setAuth(stored.sessionID ?? '', response.user, true, response.xsrf_token)
  if (user.isLoggedIn()) user.set(response.user)

  // Wait for the first page: it would replace any page opened before.
  await router.isReady()
  if (user.checkIfOutDated(response)) {
    void router.replace(user.newVersionUrl(response))
    return
  }
  const { info } = response
  if (info === 'acceptionRequired' || info === 'reconfirmPrivacy') {
    events.emit('loginInterupt')
    await user.completeRequiredStep(info)
  }
}

/** Lets other parts of the app prepare the first page of a restored session, and waits for them. */
async function prepareFirstPage() {
  const preparations: Promise<unknown>[] = []
  events.emit('sessionRestored', { waitFor: preparation => void preparations.push(preparation) })
  await Promise.all(preparations)
}

/**
 * Restores the session from the data on this device, without waiting for the server. The response of the server is
 * handled later, and ends the session if the server no longer knows it.
 */
async function restore(): Promise<boolean> {
  events.emit('loginProgress', { set: 20 })
  const stored = user.getSettings()
  const storedUser = stored.stay_logged_in ? stored.user : undefined
  if (!storedUser?.ID) {
    events.emit('loginFailed', {})
    return false
  }
  events.emit('loginProgress', { set: 30 })
  user.setAuth(stored.sessionID ?? '', storedUser, true, stored.xsrf_token)

  // The user may complete a required step before the server responds. The response would demand that step again, so it
  // is ignored then.
  let isStepCompleted = false
  const stopListening = events.once('importantSettingsComplete', () => {
    isStepCompleted = true
  })
  const sessionCheck = checkSession().finally(stopListening)

  try {
    await initSession(storedUser)
    await prepareFirstPage()
  } catch (reason) {
    const response = await sessionCheck
    if (response === 'ended') {
      user.endSession(stored.sessionID)
      // The page is being reloaded. Never resolve, so that the login form doesn't appear before that.
      return new Promise<never>(() => {})
    }
    failure = String(reason)
    events.emit('loginFailed', { reason: failure })
    return false
  }

  void sessionCheck.then(response => {
    if (!isStepCompleted) return handleCheck(stored, response)
  })
  return user.isLoggedIn()
}

let restoring: Promise<boolean> | undefined
let failure: string | undefined

export const autoLogin = {
  /** Restores the last session, once for all callers. Resolves with false if there is none. */
  run: () => (restoring ??= restore()),
  /** Returns the reason why the stored session couldn't be restored. */
  failure: () => failure,
}
