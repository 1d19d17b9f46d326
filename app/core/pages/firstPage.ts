import type { RouterHistory } from 'vue-router'

let closeTopmost = () => false
/** Whether the browser is on its way back from the copy to the first page. */
let isReturning = false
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

/** Handles a step to the copy, or from there back to the first page, and hides it from the router. */
function handleStep(event: PopStateEvent, routerHistory: RouterHistory) {
  for (const done of stepListeners) setTimeout(done)
  stepListeners = []
  const isAtCopy = Boolean(event.state?.isCopy)
  if (!isReturning && !isAtCopy) return
  event.stopImmediatePropagation()
  if (isReturning) {
    isReturning = false
    return
  }
  if (closeTopmost()) {
    isReturning = true
    window.history.forward()
    return
  }
  // There may be nothing further back, as in a new tab. Then the user stays on this history entry, so make it the page
  // that is shown.
  const { state, location } = routerHistory
  window.history.replaceState({ ...state, isCopy: false, hasCopy: false }, '', routerHistory.createHref(location))
  window.history.back()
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
 * the first page. Otherwise it goes back once more, which leaves the app. The router notices none of this.
 */
export function guardFirstPage(close: () => boolean) {
  closeTopmost = close
  // Browsers skip history entries that were added before the user touched the page.
  window.addEventListener('click', addCopy, { capture: true })
}
