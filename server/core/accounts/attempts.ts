import { Refusal } from '../refusal.ts'
import { minute, unixNow } from '../time/time.ts'

export type Wait = (milliseconds: number) => Promise<unknown>

const tooManyAttempts = () => new Refusal(429, 'Too many attempts. Please wait a moment.')

interface Line {
  failures: number
  /** When `failures` was right. */
  time: number
  waiting: number
  /** Settles when the attempt that came last is through. */
  end: Promise<unknown>
}

/**
 * Lets the attempts of one source pass one after the other, and each wait longer the more have failed before it.
 * After `free` failures the pauses begin; they grow up to `longest` milliseconds. One failure a minute is forgiven.
 */
export function createAttempts(rule: { free: number; longest: number; waiting: number }, wait: Wait) {
  const lines = new Map<string, Line>()

  function lineOf(source: string): Line {
    const now = unixNow()
    const line = lines.get(source) ?? { failures: 0, time: now, waiting: 0, end: Promise.resolve() }
    line.failures = Math.max(0, line.failures - (now - line.time) / minute)
    line.time = now
    lines.delete(source)
    lines.set(source, line)
    // Whoever comes from ever new sources pushes out the oldest, not the server's memory.
    if (lines.size > 10_000) lines.delete(lines.keys().next().value!)
    return line
  }

  return {
    async attempt(source: string, check: () => Promise<boolean>): Promise<boolean> {
      const line = lineOf(source)
      if (line.waiting >= rule.waiting) throw tooManyAttempts()
      line.waiting++
      const turn = line.end.then(async () => {
        const pauses = Math.ceil(line.failures) - rule.free
        if (pauses >= 0) await wait(Math.min(rule.longest, 250 * 2 ** pauses))
        const succeeded = await check()
        // Five more than free reach the longest pause; a higher count would only take longer to forgive.
        if (!succeeded) line.failures = Math.min(line.failures + 1, rule.free + 5)
        return succeeded
      })
      line.end = turn.then(
        () => line.waiting--,
        () => line.waiting--,
      )
      return turn
    },
    forget: (source: string) => lines.delete(source),
  }
}
