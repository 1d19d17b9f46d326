import { message_broadcast } from '@/core/device.ts'
import { events } from '@/core/events.ts'
import { quorls } from '@/core/house/quorls.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { router } from '@/core/pages/router.ts'
import { ajax, type Interceptor } from '@/core/requests/ajax.ts'
import type { FailedReply, Reply } from '@/core/requests/reply.ts'
import { lockedNetworkText } from '@/core/requests/refusal.ts'
import { user } from '@/core/session/user.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { tellNotLoaded } from '@/ui/dialogs/uncaughtErrors.ts'

interface Refusal {
  error?: string
  reason?: string
  currentIP?: string
  globalLock?: boolean
}

const largeGroup = 1000
const halfAnHour = 1_800_000

/** The notification poll comes again by itself. */
const isPoll = (failure: FailedReply) => failure.request.path.includes('notifications.json')

/**
 * One question for all that is refused meanwhile: whoever agrees has it sent again. Her answer holds for whatever was sent
 * before she gave it.
 */
function once(ask: (refusal: Refusal) => Promise<boolean>, mayAsk: (failure: FailedReply) => boolean = () => true) {
  let answer: Promise<boolean> | undefined
  let answeredAt = 0
  return async (failure: FailedReply, refusal: Refusal, resend: () => Promise<Reply>): Promise<Reply> => {
    if (failure.request.sentAt! >= answeredAt) {
      if (!mayAsk(failure)) throw failure
      answeredAt = Infinity
      answer = ask(refusal).finally(() => (answeredAt = performance.now()))
    }
    if (!(await answer) || isPoll(failure)) throw failure
    return resend()
  }
}

/** Whether to try again. */
async function askAboutLock(refusal: Refusal): Promise<boolean> {
  const answer = await confirmModal.ask({
    headline: lang.t('IP lock', 'admin'),
    lasts: true,
    description: [
      { content: lockedNetworkText(), bold: true },
      {
        content: lang.t('You may also ask your admin to unlock your current IP, if it is a static one.', 'admin'),
      },
      { content: lang.labelled(lang.t('Your current IP is', 'admin'), refusal.currentIP ?? '') },
    ],
    buttons: [
      ...(refusal.globalLock ? [] : [{ id: 'back' as const, text: lang.t('Back', 'admin') }]),
      { id: 'tryAgain', text: lang.t('Try again', 'admin'), kind: 'primary' },
      { id: 'logout', text: lang.t('Logout', 'admin'), kind: 'danger' },
    ],
  })
  if (answer === 'logout') void user.setLoggedOut()
  else if (answer !== 'tryAgain') appHistory.goBack()
  return answer === 'tryAgain'
}

const waitForNetwork = once(askAboutLock)

const takeStep = (loadStep: () => Promise<unknown>) => async (refusal: Refusal) => {
  if (user.isLoggedIn() && !(await loadStep().catch(() => false))) {
    // Nothing waits for what can't be shown: she is asked again by what she does next.
    void tellNotLoaded()
    return false
  }
  await user.takeRequiredStep(refusal.reason === 'reconfirmPrivacy' ? 'reconfirmPrivacy' : 'acceptionRequired')
  return true
}

/** Nobody is torn from what she is typing by something that runs by itself. */
const mayInterrupt = ({ request }: FailedReply) => request.isHers || !events.emit('interrupting').defaultPrevented

/**
 * What some answers mean for the whole app, whoever asked: an ended session, a locked network, a required step, whose screen
 * `loadStep` brings.
 */
export function interceptLoggedOut(loadStep: () => Promise<unknown>): Interceptor {
  const waitForStep = once(takeStep(loadStep), mayInterrupt)
  /** Nobody has to do anything who is on her way out. */
  const isAsked = () => user.get() && router.currentRoute.value.path !== '/importantSettings'
  return {
    reply({ headers, request }) {
      const names = headers
        .get('x-stavora-cache-update')
        ?.split(',')
        .map(name => name.trim())
      if (!names) return
      // The server tells each session once, and all tabs share one.
      message_broadcast({ command: 'cacheUpdated', names })
      // A large group doesn't ask for everything in the same second; whoever changes something sees it at once.
      const delay = request.key || quorls.getTotalUsers() < largeGroup ? 0 : Math.random() * halfAnHour
      const tell = () => events.emit('cacheUpdated', { names })
      if (delay) setTimeout(tell, delay)
      else tell()
    },

    failure(failure, resend) {
      const refusal = (failure.data ?? {}) as Refusal
      const error = String(refusal.error ?? '')
      if (failure.status === 400 && error.startsWith('no user')) {
        if (!user.get()) return undefined
        if (user.endSession(failure.request.SI)) return resend()
        // Whose page is on its way to the login needn't hear that something has failed.
        return ajax.getUID() ? undefined : new Promise<never>(() => {})
      }
      if (failure.status === 403 && error.startsWith('IP not allowed')) {
        const isQuiet = router.currentRoute.value.path === '/home' || failure.request.path.includes('api/partner')
        return isQuiet ? undefined : waitForNetwork(failure, refusal, resend)
      }
      const isStep = refusal.reason === 'importantSettings required' || refusal.reason === 'reconfirmPrivacy'
      return failure.status === 401 && isStep && isAsked() ? waitForStep(failure, refusal, resend) : undefined
    },
  }
}
