import type { FastifyRequest } from 'fastify'
import { unixNow } from '../time/time.ts'

/**
 * The time of the data that the user has seen, in unix seconds; undefined if it was up to date. Offline, a device shows
 * cached data, and later sends its age in seconds.
 */
export function readTime({ body, query }: Pick<FastifyRequest, 'body' | 'query'>): number | undefined {
  const { age } = (body ?? query) as { age?: unknown }
  const seconds = Math.floor(Number(age))
  return seconds > 0 ? Math.max(0, unixNow() - seconds) : undefined
}
