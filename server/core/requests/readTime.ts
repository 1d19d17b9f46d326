import type { FastifyRequest } from 'fastify'
import { unixNow } from '../time/time.ts'

/**
 * How far somebody has read what she asks for, if not all that is there now: without a connection her device showed what it
 * had, and tells later how many seconds old that is.
 */
export function readTime({ body, query }: Pick<FastifyRequest, 'body' | 'query'>): number | undefined {
  const { age } = (body ?? query) as { age?: unknown }
  const seconds = Math.floor(Number(age))
  return seconds > 0 ? Math.max(0, unixNow() - seconds) : undefined
}
