import type { FastifyRequest } from 'fastify'
import { minute, unixNow } from '../time/time.ts'

/** Longer, and it isn't the way here that took so long: the sender's clock is wrong. */
const longestWay = minute

/**
 * When somebody did what her device sends: it may have waited there for a connection. The device says what time it was
 * there when she did it, and when this attempt left.
 */
export function tapTime({ headers, body }: FastifyRequest<{ Body: { createTime?: number } }>): number {
  const now = unixNow()
  const ahead = Number(headers['x-request-time'] ?? now) - now
  const tapped = (body.createTime ?? now) - (Math.abs(ahead) > longestWay ? ahead : 0)
  return Math.min(Math.round(tapped), now)
}
