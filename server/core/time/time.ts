export const minute = 60
export const hour = 60 * minute
export const day = 24 * hour

export const unixNow = () => Math.floor(Date.now() / 1000)

/** What is noted as past and lies beyond was done by a clock that was ahead. A few minutes more or less mean nothing. */
export const noClockBeyond = () => unixNow() + hour
