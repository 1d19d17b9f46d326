import { parentPort, workerData } from 'node:worker_threads'
import type { Call, Result } from './worker.ts'

// This file runs in the worker thread that `createWorker()` starts. `workerData` is the path of the module whose
// functions can be called.

const functions = (await import(workerData as string)) as Record<string, (...values: unknown[]) => unknown>

/**
 * Transfers a large buffer, since copying it would block the server. Small buffers share their memory with others, so
 * they are copied.
 */
const transferListOf = (value: unknown) =>
  value instanceof Uint8Array && value.length === value.buffer.byteLength ? [value.buffer as ArrayBuffer] : []

const respond = (result: Result) =>
  parentPort!.postMessage(result, 'value' in result ? transferListOf(result.value) : [])

parentPort!.on('message', async ({ name, values }: Call) => {
  try {
    respond({ value: await functions[name]!(...values) })
  } catch (error) {
    respond({ error })
  }
})
