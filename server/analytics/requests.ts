import type { FastifyRequest } from 'fastify'
import { timezoneOfQuorl } from '../core/house/people.ts'
import { namedQuorl } from '../core/house/access.ts'
import { id } from '../core/requests/schemas.ts'
import { localTime, type Day } from '../core/time/localTime.ts'
import type { Span } from './figure.ts'

/** The hotels of which somebody asks. */
export const hotels = { type: 'array', items: id, minItems: 1, maxItems: 1000 }

export const always: Span = { first: 0, last: Number.MAX_SAFE_INTEGER }

/** Seconds are those of the hotel in which the person is at work. */
export function spanOfSeconds(request: FastifyRequest, start?: number, end?: number): Span {
  const timezone = timezoneOfQuorl(request.server.db, namedQuorl(request))
  const dayOf = (time: number | undefined, otherwise: Day) =>
    time === undefined ? otherwise : localTime(time, timezone).day
  return { first: dayOf(start, always.first), last: dayOf(end, always.last) }
}
