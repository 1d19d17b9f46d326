import { Worker } from 'node:worker_threads'
import { secondsPerMinute } from '../time/time.ts'
import { yieldToEventLoop } from './yieldToEventLoop.ts'
import { createFairQueue } from './fairQueue.ts'

export type Functions = Record<string, (...values: never[]) => unknown>

export type InThread<T extends Functions> = {
  [Name in keyof T]: (...values: Parameters<T[Name]>) => Promise<Awaited<ReturnType<T[Name]>>>
}

export interface Call {
  name: string
  values: unknown[]
}

export type Result = { value: unknown } | { error: unknown }

/**
 * How long a worker may be idle or busy, in milliseconds. An idle worker ends to free its memory; a stuck one is
 * terminated.
 */
const maxIdleMs = secondsPerMinute * 1000
const maxJobMs = 5 * secondsPerMinute * 1000

/**
 * Runs the functions of a module in a worker thread, one call at a time and fair to all users. For work that would
 * block the event loop. Arguments and results are copied, so they have to be plain data.
 */
export function createWorker<T extends Functions>(module: URL): InThread<T> {
  const queue = createFairQueue(1)
  let activeWorker: Worker | undefined
  let terminateTimer: NodeJS.Timeout | undefined
  let pendingCall: { resolve: (value: unknown) => void; reject: (error: unknown) => void } | undefined

  /** Terminates the worker. The next call starts another one. */
  function dropWorker(worker: Worker, error: unknown) {
    if (activeWorker !== worker) return
    activeWorker = undefined
    void worker.terminate()
    pendingCall?.reject(error)
  }

  const endedError = () => new Error('The thread has ended before its work was done')

  function terminateAfter(time: number, worker: Worker) {
    clearTimeout(terminateTimer)
    terminateTimer = setTimeout(() => dropWorker(worker, endedError()), time).unref()
  }

  function startWorker(): Worker {
    const worker = new Worker(new URL('workerThread.ts', import.meta.url), { workerData: module.href })
    worker.on('message', (result: Result) => {
      if (activeWorker !== worker) return
      if ('error' in result) pendingCall?.reject(result.error)
      else pendingCall?.resolve(result.value)
    })
    worker.on('error', error => dropWorker(worker, error))
    worker.on('exit', () => dropWorker(worker, endedError()))
    return worker
  }

  const run = (name: string, values: unknown[]) =>
    queue(async () => {
      const worker = (activeWorker ??= startWorker())
      terminateAfter(maxJobMs, worker)
      // Only a running job keeps the process alive.
      worker.ref()
      try {
        return await new Promise<unknown>((resolve, reject) => {
          pendingCall = { resolve, reject }
          worker.postMessage({ name, values } satisfies Call)
        })
      } finally {
        worker.unref()
        terminateAfter(maxIdleMs, worker)
      }
    })

  /**
   * Results that arrive together would be processed in one go, and each can start much more work. So let the event loop
   * run after each of them.
   */
  async function call(name: string, values: unknown[]) {
    try {
      return await run(name, values)
    } finally {
      await yieldToEventLoop()
    }
  }

  // Each property is a function that calls the function with the same name in the worker thread.
  return new Proxy({} as InThread<T>, {
    get(_target, name) {
      return (...values: unknown[]) => call(String(name), values)
    },
  })
}
