import { Readable } from 'node:stream'
import { isMainThread } from 'node:worker_threads'
import type { DocumentRenderers } from '../documents/documentWorker.ts'
import type { InThread } from './worker.ts'
import { createWorkerPool } from './workerPool.ts'
import { yieldToEventLoop } from './yieldToEventLoop.ts'
import { requireConnectedClient } from './fairQueue.ts'

type DocumentWorker = typeof import('../documents/documentWorker.ts')

/** Two threads, so that one huge document doesn't block all others. */
const documentWorkers = createWorkerPool<DocumentWorker>(new URL('../documents/documentWorker.ts', import.meta.url), 2)
let lastJobID = 0

/** Yields a list in batches, and lets the event loop run in between. */
export async function* inBatches<Item>(items: Item[], batchSize: number) {
  for (let start = 0; start < items.length; start += batchSize) {
    yield items.slice(start, start + batchSize)
    await yieldToEventLoop()
  }
}

/**
 * Renders a large file in a worker thread, so that it blocks nobody else. The parts come in batches, since reading many
 * at once would block the event loop, too.
 */
export async function renderInWorker<Name extends keyof DocumentRenderers>(
  name: Name,
  settings: DocumentRenderers[Name][0],
  batches: Iterable<DocumentRenderers[Name][1][]> | AsyncIterable<DocumentRenderers[Name][1][]>,
): Promise<Buffer> {
  const jobID = ++lastJobID
  async function renderWith({ addParts, render }: InThread<DocumentWorker> | DocumentWorker) {
    requireConnectedClient()
    for await (const batch of batches) await addParts(jobID, batch)
    const { buffer, byteOffset, byteLength } = await render(jobID, name, settings)
    // Return a view of the same memory, since copying a large file takes 200 ms.
    return Buffer.from(buffer, byteOffset, byteLength)
  }
  if (isMainThread) return documentWorkers(renderWith)
  // Code that already runs in a worker thread blocks nobody, so it renders the file itself.
  return renderWith(await import('../documents/documentWorker.ts'))
}

const sliceBytes = 65_536

/**
 * Streams a large response in slices. In one piece, the compression would copy it as a whole and block the event loop.
 */
export function streamSlices(body: Uint8Array): Readable {
  function* slices() {
    for (let start = 0; start < body.length; start += sliceBytes) yield body.subarray(start, start + sliceBytes)
  }
  return Readable.from(slices())
}
