import type { PushPayload } from '@api/entries/notifications.ts'
import { isInstalled, needsManualInstall } from './appInstallation.ts'
import { native, type DevicePush, type PushState } from './native.ts'
import { onServiceWorkerMessage, startServiceWorker } from './serviceWorker.ts'

const permissionStates = { granted: 'allowed', denied: 'refused', default: 'ask' } as const

function state(): PushState {
  // Push messages need the service worker, which exists only in production.
  const isSupported = import.meta.env.PROD && 'PushManager' in window && 'Notification' in window
  if (isSupported) return permissionStates[Notification.permission]
  return needsManualInstall && !isInstalled() ? 'afterInstalling' : 'unavailable'
}

/** Whether a subscription was made for this server key. */
function isBoundTo(subscription: PushSubscription, senderID: string): boolean {
  const key = new Uint8Array(subscription.options.applicationServerKey ?? new ArrayBuffer())
  const base64 = btoa(String.fromCharCode(...key))
  // The server's key is written as in a URL.
  const urlBase64 = base64.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')
  return urlBase64 === senderID
}

const browserPush: DevicePush = {
  state,
  async ask() {
    await Notification.requestPermission()
    return state()
  },
  async register(senderID) {
    const { pushManager } = (await startServiceWorker())!
    const existing = await pushManager.getSubscription()
    if (existing && isBoundTo(existing, senderID)) return JSON.stringify(existing)
    // Replace a subscription that was made for another server key: this server can't send to it.
    await existing?.unsubscribe()
    const subscription = await pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: senderID })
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
    const visibleNotifications = (await worker?.getNotifications()) ?? []
    for (const notification of visibleNotifications) {
      if (isOver(notification.data as PushPayload)) notification.close()
    }
  },
  onMessage(listener) {
    onServiceWorkerMessage<PushPayload>('pushed', message => listener(message, false))
    onServiceWorkerMessage<PushPayload>('tapped', message => listener(message, true))
  },
  // Browsers only have the option "silent"; the phone decides whether it affects vibration.
  follows: { sound: true, vibration: false },
}

export const push: DevicePush = native?.push ?? browserPush
