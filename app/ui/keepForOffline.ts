/** Lets the browser keep the app's own files, so that it opens without a network too. */
export function keepForOffline() {
  // What tells of a lost connection has to be here before it is lost, also where the browser keeps nothing.
  void Promise.all([import('./DialogHost.vue'), import('./ConfirmModal.vue')]).catch(() => undefined)
  if (import.meta.env.PROD && 'serviceWorker' in navigator) {
    void navigator.serviceWorker.register('/sw.js').catch(() => undefined)
  }
}
