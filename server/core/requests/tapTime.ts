import type { FastifyRequest } from 'fastify'
import { secondsPerMinute, unixNow } from '../time/time.ts'

/**
 * Maximum time between sending and receiving a request, in seconds. If the device's time differs by more, its clock is
 * wrong.
 */
const maxTransmissionSeconds = secondsPerMinute

/**
 * Returns when the user did the action that this request sends, in Unix seconds. The request may have been queued
 * offline. `createTime` is the time on the device's clock when the user tapped, and the header is the time on that
 * clock when this attempt was sent.
 */
export function tapTime({
  headers,
  body,
}: Pick<FastifyRequest<{ Body: { createTime?: number } }>, 'headers' | 'body'>) {
  const now = unixNow()
  const sentTime = Number(headers['x-request-time'] ?? now)
  const tapped = body.createTime
  // The request wasn't queued, so it needn't rely on the device's clock.
  if (tapped === undefined || Math.abs(sentTime - tapped) <= 1) return now
  const clockOffset = sentTime - now
  const isClockWrong = Math.abs(clockOffset) > maxTransmissionSeconds
  const correctedTime = isClockWrong ? tapped - clockOffset : tapped
  return Math.min(Math.round(correctedTime), now)
}

/** Whether the action was queued offline. If so, the user didn't know what others had done in the meantime. */
export const wasQueuedOffline = (tapped: number) => unixNow() - tapped >= secondsPerMinute
