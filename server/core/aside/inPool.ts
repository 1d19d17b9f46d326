import { isMainThread } from 'node:worker_threads'
import { inTurns } from './turns.ts'

/**
 * For what takes long in the four threads that Node.js has for all that isn't JavaScript: pictures and passwords. The
 * others are for reading files and packing answers. Threads of our own have none but these.
 */
export const inPool = inTurns(isMainThread ? 2 : 1)
