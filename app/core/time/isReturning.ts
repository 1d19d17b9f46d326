/**
 * Whether the user has returned to this page with "back". If so, the page needs its full height from the start, so that
 * the scroll position can be restored.
 */
export const isReturning = () => Boolean(window.history.state?.forward)
