import { setBadge } from '@/device/badge.ts'
import { deviceInformation } from '@/device/information.ts'
import { push } from '@/device/push.ts'
import { vibrate } from '@/device/vibrate.ts'
import type {
  PushPayload,
  RegisterClientAnswer,
  RegisterClientRequest,
  RemoveClientRequest,
  SenderAnswer,
} from '@api/entries/notifications.ts'
import { getDeviceId } from '../device.ts'
import { appType } from '../environment.ts'
import { events } from '../events.ts'
import { appHistory } from '../pages/appHistory.ts'
import { openActivity } from '../links/openActivity.ts'
import { router } from '../pages/router.ts'
import { ajax, type Interceptor } from '../requests/ajax.ts'
import { user } from '../session/user.ts'
import { hasValue } from '../text.ts'
import { whenIdle } from '../whenIdle.ts'
import { isAbout, notifications } from './notifications.ts'

/**
 * Minimum time between registrations. `loginComplete` is emitted twice in a row: after building the session from cached
 * lists, and from fresh ones.
 */
const minIntervalMs = 2000

const registerType = () => {
  if (/android/i.test(navigator.userAgent)) return 'fcm'
  return /iphone|ipad|ipod/i.test(navigator.userAgent) ? 'fcma' : 'web'
}

let registerID: string | undefined
let lastRegisteredAt = -minIntervalMs
/** Whether the server has requested a new registration of this phone, which hasn't happened yet. */
let reregisterTodo = false

/**
 * Registrations and sign-outs run one after the other. Otherwise, if a user signs out and in again, the sign-out could
 * finish last and unregister them. Resolves with the error if a task failed.
 */
let lastTask: Promise<unknown> = Promise.resolve()
const enqueue = (work: () => Promise<void>) => (lastTask = lastTask.then(work).catch((failure: unknown) => failure))

async function registerNow(isRefresh = false): Promise<void> {
  if (push.state() !== 'allowed' || !user.isLoggedIn()) return
  const { senderID } = await ajax('pushService/getSenderID', { quiet: true }).post<SenderAnswer>({})
  registerID = await push.register(senderID)
  const request: RegisterClientRequest = {
    type: registerType(),
    registerID,
    appType,
    deviceID: getDeviceId(deviceInformation()),
  }
  const { isValid } = await ajax('pushService/registerMobileClient', { quiet: true }).post<RegisterClientAnswer>(
    request,
  )
  const isRejected = isValid !== undefined && !hasValue(isValid)
  const needsRenewal = reregisterTodo || isRejected
  // Renew it only once: otherwise, a server that always rejects would cause an endless loop.
  if (needsRenewal && !isRefresh) await renewRegistration()
}

async function renewRegistration() {
  reregisterTodo = false
  await push.unregister()
  await registerNow(true)
}

async function unregisterNow(leftID?: string) {
  setBadge?.(0)
  const previousID = (await push.unregister()) ?? leftID ?? registerID
  registerID = undefined
  // If the session has ended, the server has already removed its devices.
  if (!previousID || !ajax.getSI()) return
  const request: RemoveClientRequest = { type: registerType(), registerID: previousID }
  await ajax('pushService/removeMobileClient', { quiet: true }).post(request)
}

/** Opens the entry that a push message is about, after the login if necessary. */
function open(message: PushPayload) {
  if (!user.isLoggedIn()) appHistory.setStartupUrl(`/fwd/${message.actionID}`)
  else if (message.itemID) openActivity(message)
  else void router.push(`/fwd/${message.actionID}`)
}

/**
 * Push notifications, which arrive while the app is closed, and the number on the app's icon. If something fails, the
 * next start of the app tries again.
 */
export const pushService = {
  register() {
    const now = performance.now()
    if (push.state() !== 'allowed' || now - lastRegisteredAt < minIntervalMs) return lastTask
    lastRegisteredAt = now
    return enqueue(() => registerNow())
  },
  /** Unregisters this device when the user signs out, so that nobody else gets their notifications. */
  unregister() {
    lastRegisteredAt = -minIntervalMs
    // Start now: on a slow connection, the page is closed before this task has its turn.
    const leaving = push.unregister().catch(() => undefined)
    return enqueue(async () => unregisterNow(await leaving))
  },
  reregister() {
    reregisterTodo = true
    if (!registerID) return
    void enqueue(async () => {
      // A registration that ran before this one may have renewed it already.
      if (reregisterTodo) await renewRegistration()
    })
  },
  updateBadge() {
    const showsCount = hasValue(user.get()?.iconCounter)
    setBadge?.(showsCount ? notifications.get().length : 0)
  },
}

export const interceptReregisterPush: Interceptor = {
  reply({ headers }) {
    if (headers.has('x-reregister-push')) pushService.reregister()
  },
}

/**
 * Removes the push messages that are over. Some browsers have no API for them until the user has allowed notifications.
 */
function clearPushMessages(isOver: (message: PushPayload) => boolean) {
  if (push.state() === 'allowed') void push.clear(isOver)
}

export function initPush() {
  let wasAway = true
  events.on('resumeApp', () => void (wasAway = true))
  events.on('loginComplete', () => void whenIdle(pushService.register))
  events.on('notificationChange', ({ data: { change } }) => {
    pushService.updateBadge()
    if (change !== 'load' || !wasAway) return
    wasAway = false
    // Remove push messages whose notification was read on another device in the meantime, or is outdated.
    clearPushMessages(({ actionID }) => !notifications.isOpen({ notificationIDs: [actionID] }))
  })
  events.on('itemRead', ({ data }) => clearPushMessages(message => isAbout(message, data)))
  events.on('logoutProcess', ({ data }) => {
    // Another tab may have signed in as a different user, who gets the notifications on this device from now on.
    if (user.isStored()) data.waitFor(pushService.unregister())
  })
  push.onMessage((message, isTapped) => {
    if (isTapped) return open(message)
    void notifications.loadAll()
    if (!message.silent) vibrate(100)
  })
}
