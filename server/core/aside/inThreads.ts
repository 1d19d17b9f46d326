import { inThread, type Functions, type InThread } from './inThread.ts'

/** Several threads for the same functions: each piece of work goes to the one that has least to do. */
export function inThreads<T extends Functions>(module: URL, count: number) {
  const desks = Array.from({ length: count }, () => ({ functions: inThread<T>(module), jobs: 0 }))
  return async <Result>(work: (functions: InThread<T>) => Promise<Result>): Promise<Result> => {
    const desk = desks.reduce((free, one) => (one.jobs < free.jobs ? one : free))
    desk.jobs++
    try {
      return await work(desk.functions)
    } finally {
      desk.jobs--
    }
  }
}
