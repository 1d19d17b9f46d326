export const minute = 60
export const hour = 60 * minute
export const day = 24 * hour

export const unixNow = () => Math.floor(Date.now() / 1000)
