/** Lets the browser keep the app's own files, so that it opens without a network too. */
export function keepForOffline() {
  if (import.meta.env.PROD && 'serviceWorker' in navigator) {
    void navigator.serviceWorker.register('/sw.js').catch(() => undefined)
  }
}
