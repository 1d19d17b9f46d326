/**
 * The router reads this key while it loads. If a tab has none, that fails silently, but creating the error makes the
 * browser parse the whole app a second time: a tenth of a second on an old phone, at each start. So create the key
 * first.
 */
const key = 'vue-router:scroll'

try {
  if (!(key in sessionStorage)) sessionStorage.setItem(key, '{}')
} catch {
  // Without storage, the start just takes longer.
}
