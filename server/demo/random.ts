/** Creates random numbers that are the same for the same seed. Never use them for secrets. */
export function createRandom(seed: number) {
  let state = seed
  function below(limit: number): number {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * limit)
  }
  return {
    below,
    pick: <T>(list: readonly T[]): T => list[below(list.length)]!,
    /** Returns true once in `times` calls, on average. */
    once: (times: number) => below(times) === 0,
  }
}

export type Random = ReturnType<typeof createRandom>
