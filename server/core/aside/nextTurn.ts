import { setImmediate } from 'node:timers/promises'

let last: Promise<void> = Promise.resolve()

/**
 * To be awaited between the pieces of long work: others have their answers then. However many ask for such work at once,
 * a single piece of it is done at a time.
 */
export const nextTurn = (): Promise<void> => (last = last.then(() => setImmediate()))
