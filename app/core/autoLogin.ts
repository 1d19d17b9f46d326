import type { LoginAnswer } from '@api/session.ts'
import { ajax } from './ajax.ts'
import { events } from './events.ts'
import { initSession } from './initSession.ts'
import { router } from './router.ts'
import { user, type SessionSettings } from './user.ts'

type Check = LoginAnswer | 'ended' | undefined

/** Asks the server about the stored session; nothing when it can't be asked. */
async function check(): Promise<Check> {
  const answer = await ajax('user/sessionInfo.json')
    .post<LoginAnswer>()
    .catch(() => undefined)
  // With stored lists the session stands long before the answer.
  if (!user.isLoggedIn()) events.emit('loginProgress', { set: 40 })
  return answer?.success === false || answer?.user === false ? 'ended' : answer
}

async function follow(stored: SessionSettings, answer: Check) {
  if (answer === 'ended') return user.endSession()
  if (!answer?.user) return
  user.setAuth(stored.sessionID ?? '', answer.user, true, answer.xsrf_token)
  if (user.isLoggedIn()) user.set(answer.user)
  // The first screen is still on its way, and would take the place of any other.
  await router.isReady()
  if (user.checkIfOutDated(answer)) void router.replace(user.newVersionUrl(answer))
  else if (answer.info === 'acceptionRequired' || answer.info === 'reconfirmPrivacy') {
    const before = router.currentRoute.value.fullPath
    events.emit('loginInterupt')
    await user.takeRequiredStep(answer.info)
    void router.replace(before)
  }
}

/**
 * The session opens from what the device has stored, without waiting for the server: its answer follows, and takes the
 * session back should it have ended.
 */
async function restore(): Promise<boolean> {
  events.emit('loginProgress', { set: 20 })
  const stored = user.getSettings()
  const record = stored.stay_logged_in ? stored.user : undefined
  if (!record?.ID) {
    events.emit('loginFailed', {})
    return false
  }
  events.emit('loginProgress', { set: 30 })
  user.setAuth(stored.sessionID ?? '', record, true, stored.xsrf_token)
  user.startAt(record)
  const checking = check()
  const building = initSession(record)
  try {
    await building
    events.emit('sessionRestored')
    void checking.then(answer => follow(stored, answer))
    return user.isLoggedIn()
  } catch (reason) {
    if ((await checking) === 'ended') user.endSession()
    else events.emit('loginFailed', { reason: String(reason) })
    return false
  }
}

let restoring: Promise<boolean> | undefined

export const autoLogin = {
  /** Restores the session of the last start, once for all who ask; tells whether there is one. */
  run: () => (restoring ??= restore()),
}
