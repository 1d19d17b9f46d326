import type { RouterHistory } from 'vue-router'

let closeTopmost = () => false
let stepListeners: (() => void)[] = []

/** Resolves after the browser's next step in its history. */
export const nextHistoryStep = () => new Promise<void>(done => stepListeners.push(done))

/** Puts a copy of the first page below it. `guardFirstPage()` explains why. */
function addCopy() {
  const { state } = window.history
  if (state?.back !== null || state.hasCopy) return
  window.history.replaceState({ ...state, isCopy: true }, '')
  window.history.pushState({ ...state, isCopy: false, hasCopy: true }, '')
}

/** Handles steps between the first page and its copy, and hides them from the router. */
function handleStep(event: PopStateEvent, routerHistory: RouterHistory) {
  for (const done of stepListeners) setTimeout(done)
  stepListeners = []

  const { state, location } = routerHistory
  const isFirstPage = event.state?.isCopy || event.state?.hasCopy
  // The first page and its copy have the same position. Other pages may have, too: a link to the current page gives it
  // the position of the next one.
  const isSamePage = isFirstPage && event.state.position === state.position
  if (!isSamePage) return
  event.stopImmediatePropagation()

  // The page may have got another address since the browser was last here.
  const isCopy = Boolean(event.state.isCopy)
  window.history.replaceState({ ...state, isCopy, hasCopy: !isCopy }, '', routerHistory.createHref(location))

  if (!isCopy) return
  if (closeTopmost()) window.history.forward()
  else window.history.back()
}

/**
 * Handles steps back to or from the first page before the router sees them. Call this before the router subscribes,
 * because `window` calls its listeners in order.
 */
export const interceptFirstPage = (getHistory: () => RouterHistory) =>
  window.addEventListener('popstate', event => handleStep(event, getHistory()))

/**
 * On the first page, the browser's back button would leave the app without asking it, even if a dialog is open. So the
 * first click puts a copy of that page below it in the browser's history:
 *
 *     another website | copy | first page | second page
 *
 * A step back from the first page leads to the copy. If a layer is open, `close` closes it, and the browser returns to
 * the first page. Otherwise it goes back once more, which leaves the app. If there is nothing further back, as in a new
 * tab, the user stays on the copy. The router notices none of this.
 */
export function guardFirstPage(close: () => boolean) {
  closeTopmost = close
  // Browsers skip history entries that were added before the user touched the page.
  window.addEventListener('click', addCopy, { capture: true })
}
