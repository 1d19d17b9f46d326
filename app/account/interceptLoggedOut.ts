import { message_broadcast } from '@/core/device.ts'
import { events } from '@/core/events.ts'
import { quorls } from '@/core/org/quorls.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { router } from '@/core/pages/router.ts'
import { ajax, type Interceptor } from '@/core/requests/ajax.ts'
import type { RequestError, HttpResponse } from '@/core/requests/request.ts'
import { lockedNetworkText } from '@/core/requests/errors.ts'
import { user } from '@/core/session/user.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { reportNotLoaded } from '@/ui/dialogs/uncaughtErrors.ts'

interface ErrorBody {
  error?: string
  reason?: string
  currentIP?: string
  globalLock?: boolean
}

const largeGroupUsers = 1000
const maxReloadDelayMs = 1_800_000

/** Whether the request was the regular check for notifications, which is repeated anyway. */
const isPoll = (failure: RequestError) => failure.request.path.includes('notifications.json')

/**
 * If several requests are rejected at the same time, asks the user only once, and resends all of them if `ask` returns
 * true. The answer also applies to requests that were sent before the user gave it.
 */
function askOnce(
  ask: (refusal: ErrorBody) => Promise<boolean>,
  canAsk: (failure: RequestError) => boolean = () => true,
) {
  let answer: Promise<boolean> | undefined
  /** Infinity while the user is being asked, so that other requests wait for the same answer. */
  let answeredAt = 0
  return async (failure: RequestError, body: ErrorBody, resend: () => Promise<HttpResponse>): Promise<HttpResponse> => {
    const needsNewAnswer = failure.request.sentAt! >= answeredAt
    if (needsNewAnswer) {
      if (!canAsk(failure)) throw failure
      answeredAt = Infinity
      answer = ask(body).finally(() => (answeredAt = performance.now()))
    }
    const shouldResend = await answer
    if (!shouldResend || isPoll(failure)) throw failure
    return resend()
  }
}

/** Asks the user about a request that the hotel's IP lock has rejected. Returns whether to resend it. */
async function askAboutNetworkLock({ currentIP, globalLock }: ErrorBody): Promise<boolean> {
  const tryAgain = { id: 'tryAgain', text: lang.t('Try again', 'admin'), kind: 'primary' } as const
  const logout = { id: 'logout', text: lang.t('Logout', 'admin'), kind: 'danger' } as const
  const back = { id: 'back', text: lang.t('Back', 'admin') } as const
  const answer = await confirmModal.ask({
    headline: lang.t('IP lock', 'admin'),
    lasts: true,
    description: [
      { content: lockedNetworkText(), bold: true },
      {
        content: lang.t('You may also ask your admin to unlock your current IP, if it is a static one.', 'admin'),
      },
      { content: lang.labelled(lang.t('Your current IP is', 'admin'), currentIP ?? '') },
    ],
    // If the whole app is locked, there is no page to go back to.
    buttons: globalLock ? [tryAgain, logout] : [back, tryAgain, logout],
  })
  if (answer === 'logout') void user.setLoggedOut()
  else if (answer !== 'tryAgain') appHistory.goBack()
  return answer === 'tryAgain'
}

const retryAfterNetworkLock = askOnce(askAboutNetworkLock)

/** Returns a function that shows a required step. It returns false if the page of the step can't be loaded. */
const showRequiredStep = (loadStep: () => Promise<unknown>) => async (body: ErrorBody) => {
  // Before the login, the step is a page of its own, which the router loads.
  const isLoaded = !user.isLoggedIn() || (await loadStep().catch(() => false))
  if (!isLoaded) {
    // Let the request fail. The user's next request tries again.
    void reportNotLoaded()
    return false
  }
  await user.completeRequiredStep(body.reason === 'reconfirmPrivacy' ? 'reconfirmPrivacy' : 'acceptionRequired')
  return true
}

/**
 * Whether the app may interrupt the user with a dialog or another page. Background requests must not do this while the
 * user is typing.
 */
const canInterrupt = ({ request }: RequestError) =>
  request.isUserInitiated || !events.emit('interrupting').defaultPrevented

/**
 * Handles responses that concern the whole app: an ended session, a locked network, or a step that the user has to
 * complete first, whose page `loadStep` loads.
 */
export function interceptLoggedOut(loadStep: () => Promise<unknown>): Interceptor {
  const waitForStep = askOnce(showRequiredStep(loadStep), canInterrupt)
  return {
    reply: announceOutdatedCaches,

    failure(failure, resend) {
      const body = (failure.data ?? {}) as ErrorBody
      const error = String(body.error ?? '')
      if (failure.status === 400 && error.startsWith('no user')) return handleEndedSession(failure, resend)
      if (failure.status === 403 && error.startsWith('IP not allowed')) {
        const isQuiet = router.currentRoute.value.path === '/home' || failure.request.path.includes('api/partner')
        return isQuiet ? undefined : retryAfterNetworkLock(failure, body, resend)
      }
      const requiresStep = body.reason === 'importantSettings required' || body.reason === 'reconfirmPrivacy'
      if (failure.status === 401 && requiresStep && canShowStep()) return waitForStep(failure, body, resend)
      return undefined
    },
  }
}

/** Whether the page of a required step can open now: not while logging out, or if it is already open. */
const canShowStep = () => user.get() && router.currentRoute.value.path !== '/importantSettings'

/** Resends the request if another tab has a new session of the same user. Otherwise, the page returns to the login. */
function handleEndedSession({ request }: RequestError, resend: () => Promise<HttpResponse>) {
  if (!user.get()) return undefined
  if (user.endSession(request.SI)) return resend()
  // The page is being redirected to the login. Return a promise that never settles, so that no error is shown.
  return ajax.getUID() ? undefined : new Promise<never>(() => {})
}

/** Reports the caches that the server has named as outdated in a response. */
function announceOutdatedCaches({ headers, request }: HttpResponse) {
  const header = headers.get('x-stavora-cache-update')
  if (header === null) return
  const names = header.split(',').map(name => name.trim())
  // Tell the other tabs: they share the session, and the server reports outdated caches only until one tab confirms it.
  message_broadcast({ command: 'cacheUpdated', names })
  const emitUpdate = () => events.emit('cacheUpdated', { names })
  // In a large hotel group, spread the reloads over half an hour. Users who have just changed something see it
  // immediately.
  const isImmediate = request.key || quorls.getTotalUsers() < largeGroupUsers
  if (isImmediate) emitUpdate()
  else setTimeout(emitUpdate, Math.random() * maxReloadDelayMs)
}
