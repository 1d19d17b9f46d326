/**
 * Whether the user has returned to this page with "back". To restore the scroll position, it needs its full height from
 * the start.
 */
export const isReturning = () => Boolean(window.history.state?.forward)
