import { readonly, ref } from 'vue'

const online = ref(navigator.onLine)

/** Whether the server can be reached, as far as the device and the last request know. */
export const isOnline = readonly(online)

export function setOnline(value: boolean) {
  online.value = value
}

window.addEventListener('online', () => setOnline(true))
window.addEventListener('offline', () => setOnline(false))
