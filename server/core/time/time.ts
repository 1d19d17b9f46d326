export const minute = 60
export const hour = 60 * minute
export const day = 24 * hour

export const unixNow = () => Math.floor(Date.now() / 1000)

/** A machine without power may start in the past, and hear the time from the network only later. */
export const isClockSure = () => process.uptime() > hour

/**
 * What is noted as past and lies beyond was done by a clock that was ahead, unless this one is behind. A few minutes more
 * or less mean nothing.
 */
export const noClockBeyond = () => (isClockSure() ? unixNow() + hour : Infinity)
