import { setImmediate } from 'node:timers/promises'
import { inTurns } from './turns.ts'

const pieces = inTurns(1)

/**
 * To be awaited between the pieces of long work: others have their answers then. However many ask for such work at once,
 * a single piece of it is done at a time.
 */
export const nextTurn = (): Promise<void> => pieces(() => setImmediate())
