import { inThread, type Functions, type InThread } from './inThread.ts'
import { inTurns } from './turns.ts'

/** A pool of worker threads with the same functions. Each runs one job at a time. */
export function inThreads<T extends Functions>(module: URL, count: number) {
  const idleWorkers = Array.from({ length: count }, () => inThread<T>(module))
  const queue = inTurns(count)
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
