import { shallowRef } from 'vue'
import { native } from './native.ts'

interface InstallEvent extends Event {
  prompt(): Promise<{ outcome: 'accepted' | 'dismissed' }>
}

const iosNavigator = navigator as { standalone?: boolean }

/** There one puts the app on the home screen by oneself: no page can ask for it. */
export const installsByHand = 'standalone' in navigator

export const isInstalled = () =>
  Boolean(native) || Boolean(iosNavigator.standalone) || matchMedia('(display-mode: standalone)').matches

const offer = shallowRef<InstallEvent>()
window.addEventListener('beforeinstallprompt', event => {
  // Otherwise the browser asks by itself, in the middle of something else.
  event.preventDefault()
  offer.value = event as InstallEvent
})
window.addEventListener('appinstalled', () => (offer.value = undefined))

export const installing = {
  /** How the app gets on the home screen; nothing where it is already, or can't get there. */
  way(): 'ask' | 'byHand' | undefined {
    if (offer.value) return 'ask'
    return installsByHand && !isInstalled() ? 'byHand' : undefined
  },
  /** To be called while a tap is handled. The browser asks the person, once. */
  async ask() {
    const event = offer.value
    offer.value = undefined
    await event?.prompt()
  },
}
