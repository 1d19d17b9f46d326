import { events } from '../events.ts'
import type { Answers } from './follow.ts'

const most = 100
const answers = new Map<string, unknown>()
const reading = new Map<string, Promise<unknown>>()
events.on('logoutComplete', () => answers.clear())

/** What several ask for at the same time is read once. */
export function readTogether<T>(key: string, read: () => Promise<T>): Promise<T> {
  const running = (reading.get(key) as Promise<T> | undefined) ?? read().finally(() => reading.delete(key))
  reading.set(key, running)
  return running
}

/**
 * Answers at once with what was read last under this key, and again with what the server says. Only the running app knows
 * it: for what a device shouldn't keep, and one comes back to all day.
 */
export function fromLastAnswer<T>(key: string, read: () => Promise<T>): Answers<T> {
  async function remember() {
    const answer = await read()
    answers.delete(key)
    answers.set(key, answer)
    if (answers.size > most) answers.delete(answers.keys().next().value!)
    return answer
  }
  return Object.assign(remember(), { stored: answers.get(key) as T | undefined })
}
