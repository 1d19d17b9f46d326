import { tooManyAttempts } from '../accounts/attempts.ts'

/** Lets a few pieces of work run at once. The urgent ones go first; of all others only so many may wait. */
export function createQueue({ atOnce, waiting }: { atOnce: number; waiting: number }) {
  const urgent: (() => void)[] = []
  const others: (() => void)[] = []
  let running = 0

  return {
    async run<T>(isUrgent: boolean, work: () => Promise<T>): Promise<T> {
      if (running < atOnce) running++
      else {
        if (!isUrgent && others.length >= waiting) throw tooManyAttempts()
        // Whoever is through hands her place on.
        await new Promise<void>(begin => (isUrgent ? urgent : others).push(begin))
      }
      try {
        return await work()
      } finally {
        const next = urgent.shift() ?? others.shift()
        if (next) next()
        else running--
      }
    },
  }
}
