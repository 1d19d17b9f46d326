import { parentPort, workerData } from 'node:worker_threads'
import type { Call, Result } from './inThread.ts'

// The other end of `inThread`.

const functions = (await import(workerData as string)) as Record<string, (...values: unknown[]) => unknown>

/** A large file is handed over as it is: to copy it would hold up the server. Small ones share their memory. */
const handedOver = (value: unknown) =>
  value instanceof Uint8Array && value.length === value.buffer.byteLength ? [value.buffer as ArrayBuffer] : []

const answer = (result: Result) => parentPort!.postMessage(result, 'value' in result ? handedOver(result.value) : [])

parentPort!.on('message', async ({ name, values }: Call) => {
  try {
    answer({ value: await functions[name]!(...values) })
  } catch (error) {
    answer({ error })
  }
})
