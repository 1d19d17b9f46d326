/**
 * The router looks for these while it loads, and fails in silence where a tab has none. To note the place of a failure,
 * the browser reads the whole app a second time: a tenth of a second on an old phone, at each start.
 */
const key = 'vue-router:scroll'

try {
  if (!(key in sessionStorage)) sessionStorage.setItem(key, '{}')
} catch {
  // Without a storage the start takes longer.
}
