import { inThread, type Functions, type InThread } from './inThread.ts'
import { inTurns } from './turns.ts'

/** Several threads for the same functions, each for one piece of work at a time. */
export function inThreads<T extends Functions>(module: URL, count: number) {
  const free = Array.from({ length: count }, () => inThread<T>(module))
  const turn = inTurns(count)
  return <Result>(work: (functions: InThread<T>) => Promise<Result>, who?: number): Promise<Result> =>
    turn(async () => {
      const functions = free.pop()!
      try {
        return await work(functions)
      } finally {
        free.push(functions)
      }
    }, who)
}
