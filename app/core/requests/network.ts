import { readonly, ref, watch } from 'vue'

const online = ref(navigator.onLine)

/** Whether the server can be reached, as far as the device and the last request know. */
export const isOnline = readonly(online)

/** Runs whenever the server can be reached again, until the component ends in which it is called. */
export const whenOnlineAgain = (step: () => unknown) => watch(isOnline, online => void (online && step()))

export function setOnline(value: boolean) {
  online.value = value
}

window.addEventListener('online', () => setOnline(true))
window.addEventListener('offline', () => setOnline(false))
