import type { PushPayload } from '@api/entries/notifications.ts'
import { isInstalled, installsByHand } from './installing.ts'
import { native, type DevicePush, type PushState } from './native.ts'
import { hearServiceWorker, startServiceWorker } from './serviceWorker.ts'

function state(): PushState {
  if (import.meta.env.PROD && 'PushManager' in window && 'Notification' in window) {
    return ({ granted: 'allowed', denied: 'refused', default: 'ask' } as const)[Notification.permission]
  }
  return installsByHand && !isInstalled() ? 'afterInstalling' : 'unavailable'
}

const isBoundTo = (subscription: PushSubscription, senderID: string) => {
  const key = new Uint8Array(subscription.options.applicationServerKey ?? new ArrayBuffer())
  const text = btoa(String.fromCharCode(...key))
  return text.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '') === senderID
}

const browserPush: DevicePush = {
  state,
  async ask() {
    await Notification.requestPermission()
    return state()
  },
  async register(senderID) {
    const { pushManager } = (await startServiceWorker())!
    const former = await pushManager.getSubscription()
    // A server that began anew has other keys, and can't reach it.
    const isUseful = former && isBoundTo(former, senderID)
    if (former && !isUseful) await former.unsubscribe()
    const subscription = isUseful
      ? former
      : await pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: senderID })
    return JSON.stringify(subscription)
  },
  async unregister() {
    const worker = await navigator.serviceWorker?.getRegistration()
    if (!worker) return undefined
    await browserPush.clear(() => true)
    const subscription = await worker.pushManager?.getSubscription()
    await subscription?.unsubscribe()
    return subscription ? JSON.stringify(subscription) : undefined
  },
  async clear(isOver) {
    const worker = await navigator.serviceWorker?.getRegistration()
    for (const shown of (await worker?.getNotifications()) ?? []) if (isOver(shown.data as PushPayload)) shown.close()
  },
  onMessage(listener) {
    hearServiceWorker<PushPayload>('pushed', message => listener(message, false))
    hearServiceWorker<PushPayload>('tapped', message => listener(message, true))
  },
  // Browsers know only "silent", and leave it to the phone what that means.
  follows: { sound: true, vibration: false },
}

export const push: DevicePush = native?.push ?? browserPush
