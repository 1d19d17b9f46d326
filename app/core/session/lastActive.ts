let latest = Date.now()

for (const name of ['click', 'keydown', 'touchend']) {
  window.addEventListener(name, () => (latest = Date.now()), { capture: true, passive: true })
}

/** When somebody last touched the app, in milliseconds; at first, when it was loaded. */
export const lastActive = () => latest
