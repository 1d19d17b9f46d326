import { Worker } from 'node:worker_threads'
import { minute } from '../time/time.ts'
import { nextTurn } from './nextTurn.ts'
import { inTurns } from './turns.ts'

export type Functions = Record<string, (...values: never[]) => unknown>

export type InThread<T extends Functions> = {
  [Name in keyof T]: (...values: Parameters<T[Name]>) => Promise<Awaited<ReturnType<T[Name]>>>
}

export interface Call {
  name: string
  values: unknown[]
}

export type Result = { value: unknown } | { error: unknown }

/** A thread that has nothing to do gives its memory back; one that is stuck is given up. */
const longestIdle = minute * 1000
const longestWork = 5 * minute * 1000

/**
 * The functions of a module, run in a thread of their own, one call at a time and by turns of the people who wait. For
 * work that takes so long that others would wait for their answers. What goes in and comes out is copied: plain data only.
 */
export function inThread<T extends Functions>(module: URL): InThread<T> {
  const turn = inTurns(1)
  let thread: Worker | undefined
  let end: NodeJS.Timeout | undefined
  let waiting: { done: (value: unknown) => void; failed: (error: unknown) => void } | undefined

  /** The next call starts another one. */
  function leave(worker: Worker, error: unknown) {
    if (thread !== worker) return
    thread = undefined
    void worker.terminate()
    waiting?.failed(error)
  }

  const gone = () => new Error('The thread has ended before its work was done')

  function endAfter(time: number, worker: Worker) {
    clearTimeout(end)
    end = setTimeout(() => leave(worker, gone()), time).unref()
  }

  function start(): Worker {
    const worker = new Worker(new URL('thread.ts', import.meta.url), { workerData: module.href })
    worker.on('message', (result: Result) => {
      if (thread !== worker) return
      if ('error' in result) waiting?.failed(result.error)
      else waiting?.done(result.value)
    })
    worker.on('error', error => leave(worker, error))
    worker.on('exit', () => leave(worker, gone()))
    return worker
  }

  const run = (name: string, values: unknown[]) =>
    turn(async () => {
      const worker = (thread ??= start())
      endAfter(longestWork, worker)
      // Only work keeps the server from ending.
      worker.ref()
      try {
        return await new Promise<unknown>((done, failed) => {
          waiting = { done, failed }
          worker.postMessage({ name, values } satisfies Call)
        })
      } finally {
        worker.unref()
        endAfter(longestIdle, worker)
      }
    })

  /** Results that come during other work are handed over all at once, and each may be the beginning of much more of it. */
  async function call(name: string, values: unknown[]) {
    try {
      return await run(name, values)
    } finally {
      await nextTurn()
    }
  }

  return new Proxy({} as InThread<T>, {
    get:
      (_none, name) =>
      (...values: unknown[]) =>
        call(String(name), values),
  })
}
