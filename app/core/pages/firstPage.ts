import type { RouterHistory } from 'vue-router'

let closeTopmost = () => false
let isReturning = false
let waiting: (() => void)[] = []

/** Settles when the browser has taken its next step. */
export const nextStep = () => new Promise<void>(done => waiting.push(done))

function layCopy() {
  const { state } = window.history
  if (state?.back !== null || state.hasCopy) return
  window.history.replaceState({ ...state, isCopy: true }, '')
  window.history.pushState({ ...state, isCopy: false, hasCopy: true }, '')
}

function stepBack(event: PopStateEvent, shown: RouterHistory) {
  for (const done of waiting) setTimeout(done)
  waiting = []
  if (!isReturning && !event.state?.isCopy) return
  event.stopImmediatePropagation()
  if (isReturning) isReturning = false
  else if (closeTopmost()) {
    isReturning = true
    window.history.forward()
  } else {
    // Where nothing lies below, as in a tab of its own, she stays: then this is the page that she sees.
    const { state, location } = shown
    window.history.replaceState({ ...state, isCopy: false, hasCopy: false }, '', shown.createHref(location))
    window.history.back()
  }
}

/** None of these steps is the router's, so that has to listen after this: `window` calls first who came first. */
export const hearFirstPage = (shown: () => RouterHistory) =>
  window.addEventListener('popstate', event => stepBack(event, shown()))

/**
 * On its first page a browser's "back" would leave the app without asking it. So a copy of that page lies below it:
 * whoever steps back onto the copy closes what is open, and leaves only when nothing is.
 */
export function guardFirstPage(close: () => boolean) {
  closeTopmost = close
  // Browsers pass over what was laid before anybody touched the page.
  window.addEventListener('click', layCopy, { capture: true })
}
