let latest = Date.now()

for (const name of ['click', 'keydown', 'touchend']) {
  window.addEventListener(name, () => (latest = Date.now()), { capture: true, passive: true })
}

/** Returns when the app was last touched or loaded, in milliseconds. */
export const lastActive = () => latest
