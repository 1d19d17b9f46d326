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

/** A session is built twice in a row, from stored lists and from fresh ones. */
const apart = 2000

const registerType = () => {
  if (/android/i.test(navigator.userAgent)) return 'fcm'
  return /iphone|ipad|ipod/i.test(navigator.userAgent) ? 'fcma' : 'web'
}

let registerID: string | undefined
let registered = -apart
/** The server asked this phone to register anew, which waits for the next registration. */
let reregisterTodo = false

/**
 * One after the other: who signs out and in again must not be forgotten by the first when the second is done. Gives why
 * it failed, if it did.
 */
let last: Promise<unknown> = Promise.resolve()
const inTurn = (work: () => Promise<void>) => (last = last.then(work).catch((failure: unknown) => failure))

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
  if (!isRefresh && (reregisterTodo || (isValid !== undefined && !hasValue(isValid)))) await registerAnew()
}

async function registerAnew() {
  reregisterTodo = false
  await push.unregister()
  await registerNow(true)
}

async function unregisterNow(left?: string) {
  setBadge?.(0)
  const formerID = (await push.unregister()) ?? left ?? registerID
  registerID = undefined
  // With a session that has ended, its phones have gone from the server, too.
  if (!formerID || !ajax.getSI()) return
  const request: RemoveClientRequest = { type: registerType(), registerID: formerID }
  await ajax('pushService/removeMobileClient', { quiet: true }).post(request)
}

function open(message: PushPayload) {
  if (!user.isLoggedIn()) appHistory.setStartupUrl(`/fwd/${message.actionID}`)
  else if (message.itemID) openActivity(message)
  else void router.push(`/fwd/${message.actionID}`)
}

/** What the phone tells while the app is closed, and the number on its icon. The next start tries again what failed. */
export const pushService = {
  register() {
    const now = performance.now()
    if (push.state() !== 'allowed' || now - registered < apart) return last
    registered = now
    return inTurn(() => registerNow())
  },
  /** Nobody else is told here what is meant for the one who leaves. */
  unregister() {
    registered = -apart
    // On a bad line, the page is gone before its turn comes.
    const leaving = push.unregister().catch(() => undefined)
    return inTurn(async () => unregisterNow(await leaving))
  },
  reregister() {
    reregisterTodo = true
    if (registerID) void inTurn(async () => void (reregisterTodo && (await registerAnew())))
  },
  updateBadge: () => setBadge?.(hasValue(user.get()?.iconCounter) ? notifications.get().length : 0),
}

export const interceptReregisterPush: Interceptor = {
  reply({ headers }) {
    if (headers.has('x-reregister-push')) pushService.reregister()
  },
}

/** Some browsers know notifications only once they may show them. */
const clear = (isOver: (message: PushPayload) => boolean) => void (push.state() === 'allowed' && push.clear(isOver))

export function followPush() {
  let wasAway = true
  events.on('resumeApp', () => void (wasAway = true))
  events.on('loginComplete', () => void whenIdle(pushService.register))
  events.on('notificationChange', ({ data: { change } }) => {
    pushService.updateBadge()
    if (change !== 'load' || !wasAway) return
    wasAway = false
    // Meanwhile she has seen it on another device, or it is over.
    clear(({ actionID }) => !notifications.isOpen({ notificationIDs: [actionID] }))
  })
  events.on('itemRead', ({ data }) => clear(message => isAbout(message, data)))
  events.on('logoutProcess', ({ data }) => {
    // Another tab may have signed in somebody else, who is told here from now on.
    if (user.isKept()) data.waitFor(pushService.unregister())
  })
  push.onMessage((message, isTapped) => {
    if (isTapped) return open(message)
    void notifications.load(true)
    if (!message.silent) vibrate(100)
  })
}
