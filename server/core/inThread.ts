import { Worker } from 'node:worker_threads'

type Functions = Record<string, (...values: never[]) => unknown>

type InThread<T extends Functions> = {
  [Name in keyof T]: (...values: Parameters<T[Name]>) => Promise<Awaited<ReturnType<T[Name]>>>
}

export interface Call {
  ID: number
  name: string
  values: unknown[]
}

export type Result = { ID: number; value: unknown } | { ID: number; error: unknown }

/**
 * The functions of a module, run one after the other in a thread of their own. For work that takes so long that others
 * would wait for their answers. What goes in and comes out is copied: plain data only.
 */
export function inThread<T extends Functions>(module: URL): InThread<T> {
  const waiting = new Map<number, { done: (value: unknown) => void; failed: (error: unknown) => void }>()
  let thread: Worker | undefined
  let lastID = 0

  function start() {
    const worker = new Worker(new URL('thread.ts', import.meta.url), { workerData: module.href })
    worker.on('message', (result: Result) => {
      const call = waiting.get(result.ID)
      waiting.delete(result.ID)
      if ('error' in result) call?.failed(result.error)
      else call?.done(result.value)
      if (!waiting.size) worker.unref()
    })
    worker.on('error', end)
    worker.on('exit', () => end(new Error('The thread has ended')))
    function end(error: unknown) {
      if (thread !== worker) return
      thread = undefined
      for (const { failed } of waiting.values()) failed(error)
      waiting.clear()
    }
    return worker
  }

  const call = (name: string, values: unknown[]) =>
    new Promise<unknown>((done, failed) => {
      const ID = ++lastID
      waiting.set(ID, { done, failed })
      thread ??= start()
      thread.ref()
      thread.postMessage({ ID, name, values } satisfies Call)
    })

  return new Proxy({} as InThread<T>, {
    get:
      (_none, name) =>
      (...values: unknown[]) =>
        call(String(name), values),
  })
}
