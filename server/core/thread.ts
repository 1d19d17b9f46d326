import { parentPort, workerData } from 'node:worker_threads'
import type { Call, Result } from './inThread.ts'

// The other end of `inThread`.

const functions = (await import(workerData as string)) as Record<string, (...values: unknown[]) => unknown>
const answer = (result: Result) => parentPort!.postMessage(result)

parentPort!.on('message', async ({ ID, name, values }: Call) => {
  try {
    answer({ ID, value: await functions[name]!(...values) })
  } catch (error) {
    answer({ ID, error })
  }
})
