import type { PushPayload } from '@api/entries/notifications.ts'
import { isInstalled, needsManualInstall } from './appInstallation.ts'
import { native, type DevicePush, type PushState } from './native.ts'
import { onServiceWorkerMessage, startServiceWorker } from './serviceWorker.ts'

function state(): PushState {
  if (import.meta.env.PROD && 'PushManager' in window && 'Notification' in window) {
    return ({ granted: 'allowed', denied: 'refused', default: 'ask' } as const)[Notification.permission]
  }
  return needsManualInstall && !isInstalled() ? 'afterInstalling' : 'unavailable'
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
    const previous = await pushManager.getSubscription()
    // Replace a subscription that was made for another server key: this server can't send to it.
    const isUseful = previous && isBoundTo(previous, senderID)
    if (previous && !isUseful) await previous.unsubscribe()
    const subscription = isUseful
      ? previous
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
    onServiceWorkerMessage<PushPayload>('pushed', message => listener(message, false))
    onServiceWorkerMessage<PushPayload>('tapped', message => listener(message, true))
  },
  // Browsers only have the option "silent"; the phone decides whether it affects vibration.
  follows: { sound: true, vibration: false },
}

export const push: DevicePush = native?.push ?? browserPush
