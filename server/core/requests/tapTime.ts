import type { FastifyRequest } from 'fastify'
import { minute, unixNow } from '../time/time.ts'

/** Longer, and it isn't the way here that took so long: the sender's clock is wrong. */
const longestWay = minute

/**
 * When somebody did what her device sends: it may have waited there for a connection. The device says what time it was
 * there when she did it, and when this attempt left.
 */
export function tapTime({
  headers,
  body,
}: Pick<FastifyRequest<{ Body: { createTime?: number } }>, 'headers' | 'body'>) {
  const now = unixNow()
  const sent = Number(headers['x-request-time'] ?? now)
  const tapped = body.createTime
  // It hasn't waited there, whatever her clock says.
  if (tapped === undefined || Math.abs(sent - tapped) <= 1) return now
  const ahead = sent - now
  return Math.min(Math.round(tapped - (Math.abs(ahead) > longestWay ? ahead : 0)), now)
}

/** There was no connection when she did it: what others have done since, she didn't know. */
export const hasWaited = (tapped: number) => unixNow() - tapped >= minute
