export const minute = 60
export const hour = 60 * minute
export const day = 24 * hour

export const unixNow = () => Math.floor(Date.now() / 1000)

/**
 * False for a while after a start: a machine that had no power can begin with a time in the past, until it gets the
 * right one from the network.
 */
export const isClockReliable = () => process.uptime() > hour

/**
 * The latest plausible time of a past event, in unix seconds: a later one comes from a clock that was ahead. There is
 * no limit while this machine's own clock may be behind.
 */
export const noClockBeyond = () => (isClockReliable() ? unixNow() + hour : Infinity)
