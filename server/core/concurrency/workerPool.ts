import { createWorker, type Functions, type InThread } from './worker.ts'
import { createFairQueue } from './fairQueue.ts'

/** A pool of worker threads with the same functions. Each runs one job at a time. */
export function createWorkerPool<T extends Functions>(module: URL, count: number) {
  const idleWorkers = Array.from({ length: count }, () => createWorker<T>(module))
  const queue = createFairQueue(count)
  return <Result>(work: (functions: InThread<T>) => Promise<Result>, queueKey?: number): Promise<Result> =>
    queue(async () => {
      const functions = idleWorkers.pop()!
      try {
        return await work(functions)
      } finally {
        idleWorkers.push(functions)
      }
    }, queueKey)
}
