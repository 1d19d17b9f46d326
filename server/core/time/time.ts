export const secondsPerMinute = 60
export const secondsPerHour = 60 * secondsPerMinute
export const secondsPerDay = 24 * secondsPerHour

export const unixNow = () => Math.floor(Date.now() / 1000)

/**
 * Whether the clock of this machine can be trusted. Not for a while after a start: without power, it may have begun
 * with a time in the past, until it gets the right one from the network.
 */
export const isClockReliable = () => process.uptime() > secondsPerHour

/**
 * The latest plausible time of a past event, in unix seconds: a later one comes from a clock that was ahead. There is
 * no limit while this machine's own clock may be behind.
 */
export const latestPlausibleTime = () => (isClockReliable() ? unixNow() + secondsPerHour : Infinity)
