import type { LoginAnswer } from '@api/account/session.ts'
import { events } from '../events.ts'
import { router } from '../pages/router.ts'
import { ajax } from '../requests/ajax.ts'
import { answerOf } from '../requests/refusal.ts'
import { initSession } from './initSession.ts'
import { user, type SessionSettings } from './user.ts'

type Check = LoginAnswer | 'ended' | undefined

/** Asks the server about the stored session; nothing when it can't be asked. */
async function check(): Promise<Check> {
  const answer = await ajax('user/sessionInfo.json')
    .post<LoginAnswer>()
    .catch(failure => (answerOf<LoginAnswer>(failure).user === false ? 'ended' : undefined))
  // With stored lists the session stands long before the answer.
  if (!user.isLoggedIn()) events.emit('loginProgress', { set: 40 })
  return answer
}

async function follow(stored: SessionSettings, answer: Check) {
  // Whoever has signed out meanwhile needn't be told, and stays so.
  if (!user.get()) return
  if (answer === 'ended') return void user.endSession(stored.sessionID)
  // Another tab may have signed in as somebody else meanwhile.
  if (!answer?.user || !user.isKept()) return
  user.setAuth(stored.sessionID ?? '', answer.user, true, answer.xsrf_token)
  if (user.isLoggedIn()) user.set(answer.user)
  // The first screen is still on its way, and would take the place of any other.
  await router.isReady()
  if (user.checkIfOutDated(answer)) void router.replace(user.newVersionUrl(answer))
  else if (answer.info === 'acceptionRequired' || answer.info === 'reconfirmPrivacy') {
    events.emit('loginInterupt')
    await user.takeRequiredStep(answer.info)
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
  // A late answer knows nothing of a step that other requests have asked for, and that is taken by now.
  let isStepTaken = false
  const stop = events.once('importantSettingsComplete', () => (isStepTaken = true))
  const checking = check().finally(stop)
  const building = initSession(record)
  try {
    await building
    const before: Promise<unknown>[] = []
    events.emit('sessionRestored', { waitFor: work => void before.push(work) })
    await Promise.all(before)
    void checking.then(answer => isStepTaken || follow(stored, answer))
    return user.isLoggedIn()
  } catch (reason) {
    if ((await checking) === 'ended') {
      user.endSession(stored.sessionID)
      // The page is loaded anew: nobody begins to type her name before.
      return new Promise<never>(() => {})
    }
    failure = String(reason)
    events.emit('loginFailed', { reason: failure })
    return false
  }
}

let restoring: Promise<boolean> | undefined
let failure: string | undefined

export const autoLogin = {
  /** Restores the session of the last start, once for all who ask; tells whether there is one. */
  run: () => (restoring ??= restore()),
  /** Why there is none, although the device keeps one. */
  failure: () => failure,
}
