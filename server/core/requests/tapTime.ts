import type { FastifyRequest } from 'fastify'
import { secondsPerMinute, unixNow } from '../time/time.ts'

/** In seconds. If the device's time differs by more, that isn't transmission time: its clock is wrong. */
const maxTransmissionSeconds = secondsPerMinute

/**
 * When the user did what this request sends, in unix seconds. It may have been queued offline. `createTime` is the time
 * on the device's clock when the user tapped, and the header is the time on that clock when this attempt was sent.
 */
export function tapTime({
  headers,
  body,
}: Pick<FastifyRequest<{ Body: { createTime?: number } }>, 'headers' | 'body'>) {
  const now = unixNow()
  const sent = Number(headers['x-request-time'] ?? now)
  const tapped = body.createTime
  // It wasn't queued, so the device's clock doesn't matter.
  if (tapped === undefined || Math.abs(sent - tapped) <= 1) return now
  const clockOffset = sent - now
  return Math.min(Math.round(tapped - (Math.abs(clockOffset) > maxTransmissionSeconds ? clockOffset : 0)), now)
}

/** Whether the action was queued offline. If so, the user didn't know what others have done since. */
export const wasQueuedOffline = (tapped: number) => unixNow() - tapped >= secondsPerMinute
