import { setImmediate } from 'node:timers/promises'
import { createFairQueue } from './fairQueue.ts'

const chunkQueue = createFairQueue(1)

/**
 * Lets the event loop run: await this between the chunks of long work. However much of such work is in progress, only
 * one chunk runs at a time.
 */
export const yieldToEventLoop = (): Promise<void> => chunkQueue(() => setImmediate())
