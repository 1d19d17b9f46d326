import { shallowRef } from 'vue'
import { native } from './native.ts'

interface InstallEvent extends Event {
  prompt(): Promise<{ outcome: 'accepted' | 'dismissed' }>
}

const iosNavigator = navigator as { standalone?: boolean }

/** iOS: users have to add the app to the home screen themselves, since no page can trigger it. */
export const needsManualInstall = 'standalone' in navigator

export const isInstalled = () =>
  Boolean(native) || Boolean(iosNavigator.standalone) || matchMedia('(display-mode: standalone)').matches

const installPrompt = shallowRef<InstallEvent>()
window.addEventListener('beforeinstallprompt', event => {
  // Suppress the browser's own prompt, which could interrupt the user at any time.
  event.preventDefault()
  installPrompt.value = event as InstallEvent
})
window.addEventListener('appinstalled', () => (installPrompt.value = undefined))

export const appInstallation = {
  /** How the user can install the app. Undefined if it is installed already, or can't be. */
  way(): 'ask' | 'byHand' | undefined {
    if (installPrompt.value) return 'ask'
    return needsManualInstall && !isInstalled() ? 'byHand' : undefined
  },
  /** Shows the browser's install prompt, which works only once. Call this inside a tap handler. */
  async ask() {
    const event = installPrompt.value
    installPrompt.value = undefined
    await event?.prompt()
  },
}
