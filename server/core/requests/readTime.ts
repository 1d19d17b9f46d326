import type { FastifyRequest } from 'fastify'
import { unixNow } from '../time/time.ts'

/**
 * Returns the time of the data that the user saw when they acted, in Unix seconds. Undefined if it was up to date. An
 * offline device shows cached data, and later sends its age in seconds.
 */
export function readTime({ body, query }: Pick<FastifyRequest, 'body' | 'query'>): number | undefined {
  const { age } = (body ?? query) as { age?: unknown }
  const seconds = Math.floor(Number(age))
  return seconds > 0 ? Math.max(0, unixNow() - seconds) : undefined
}
