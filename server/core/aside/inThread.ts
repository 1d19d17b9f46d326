import { Worker } from 'node:worker_threads'
import { minute } from '../time/time.ts'

export type Functions = Record<string, (...values: never[]) => unknown>

export type InThread<T extends Functions> = {
  [Name in keyof T]: (...values: Parameters<T[Name]>) => Promise<Awaited<ReturnType<T[Name]>>>
}

export interface Call {
  ID: number
  name: string
  values: unknown[]
}

export type Result = { ID: number; value: unknown } | { ID: number; error: unknown }

/** A thread that has nothing to do gives its memory back; one that is stuck is given up. */
const longestIdle = minute * 1000
const longestWork = 5 * minute * 1000

/**
 * The functions of a module, run in a thread of their own. For work that takes so long that others would wait for their
 * answers. What goes in and comes out is copied: plain data only.
 */
export function inThread<T extends Functions>(module: URL): InThread<T> {
  const waiting = new Map<number, { done: (value: unknown) => void; failed: (error: unknown) => void }>()
  let thread: Worker | undefined
  let end: NodeJS.Timeout | undefined
  let lastID = 0

  /** Anew with the first call and with every result: further calls don't help a thread that is stuck. */
  function setEnd(worker: Worker) {
    clearTimeout(end)
    end = setTimeout(() => leave(worker, gone()), waiting.size ? longestWork : longestIdle).unref()
    // Only work keeps the server from ending.
    if (waiting.size) worker.ref()
    else worker.unref()
  }

  const gone = () => new Error('The thread has ended before its work was done')

  /** The next call starts another one. */
  function leave(worker: Worker, error: unknown) {
    if (thread !== worker) return
    thread = undefined
    void worker.terminate()
    for (const { failed } of waiting.values()) failed(error)
    waiting.clear()
  }

  function start(): Worker {
    const worker = new Worker(new URL('thread.ts', import.meta.url), { workerData: module.href })
    worker.on('message', (result: Result) => {
      if (thread !== worker) return
      const call = waiting.get(result.ID)
      waiting.delete(result.ID)
      if ('error' in result) call?.failed(result.error)
      else call?.done(result.value)
      setEnd(worker)
    })
    worker.on('error', error => leave(worker, error))
    worker.on('exit', () => leave(worker, gone()))
    return worker
  }

  const call = (name: string, values: unknown[]) =>
    new Promise<unknown>((done, failed) => {
      const ID = ++lastID
      thread ??= start()
      thread.postMessage({ ID, name, values } satisfies Call)
      waiting.set(ID, { done, failed })
      if (waiting.size === 1) setEnd(thread)
    })

  return new Proxy({} as InThread<T>, {
    get:
      (_none, name) =>
      (...values: unknown[]) =>
        call(String(name), values),
  })
}
