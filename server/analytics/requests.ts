import type { FastifyRequest } from 'fastify'
import { timezoneOfQuorl } from '../core/org/people.ts'
import { currentQuorl } from '../core/org/access.ts'
import { idSchema } from '../core/requests/schemas.ts'
import { localTime } from '../core/time/localTime.ts'
import type { DayRange } from './metric.ts'

/** JSON schema for the IDs of hotels. */
export const hotels = { type: 'array', items: idSchema, minItems: 1, maxItems: 1000 }

export const allDays: DayRange = { first: 0, last: Number.MAX_SAFE_INTEGER }

/**
 * Converts a range of Unix seconds to days in the time zone of the user's current hotel. Without start or end, the
 * range is open.
 */
export function rangeOfTimes(request: FastifyRequest, start?: number, end?: number): DayRange {
  const timezone = timezoneOfQuorl(request.server.db, currentQuorl(request))
  return {
    first: start === undefined ? allDays.first : localTime(start, timezone).day,
    last: end === undefined ? allDays.last : localTime(end, timezone).day,
  }
}
