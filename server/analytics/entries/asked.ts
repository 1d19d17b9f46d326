import type { DaysInTexts, EntryChartRequest } from '../../../api/figures/entryCharts.ts'
import type { FastifyRequest } from 'fastify'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { namedQuorl } from '../../core/requests/access.ts'
import { Refusal } from '../../core/requests/refusal.ts'
import { idOrNothing, textOrNull } from '../../core/requests/schemas.ts'
import { localTime, readDay, type Day } from '../../core/time/localTime.ts'
import type { Span } from '../figure.ts'
import { openFigures, requireFigures } from '../rights.ts'
import type { Asked } from './countedEntries.ts'
import { familiesOf, familyOf } from './families.ts'

export const ofChart = { type: textOrNull(60), quorlID: idOrNothing }

const always: Span = { first: 0, last: Number.MAX_SAFE_INTEGER }

/** Refuses whoever may not see them. */
export function askedEntries(request: FastifyRequest, { type, quorlID }: EntryChartRequest, span: Span): Asked {
  const { db } = request.server
  const hotel = Number(quorlID) || namedQuorl(request)
  const family = type ? familyOf(db, type) : undefined
  if (type && !family) throw new Refusal(400, `There are no entries of type "${type}"`)
  const open = openFigures(request, [hotel]).get(hotel)
  const families = family ? [family] : familiesOf(db, hotel).filter(({ tool }) => open?.has(tool))
  requireFigures(request, families[0]?.tool ?? 'tasks2', [hotel])
  return { quorlIDs: [hotel], lists: families.map(({ list }) => list), span }
}

const day = textOrNull(20)
export const daysInTexts = { minDate: day, maxDate: day }

export const spanOfTexts = ({ minDate, maxDate }: DaysInTexts): Span => ({
  first: readDay(minDate) ?? always.first,
  last: readDay(maxDate) ?? always.last,
})

/** Seconds are those of the hotel in which the person is at work. */
export function spanOfSeconds(request: FastifyRequest, start?: number | null, end?: number | null): Span {
  const timezone = timezoneOfQuorl(request.server.db, namedQuorl(request))
  const dayOf = (time: number | null | undefined, otherwise: Day) =>
    typeof time === 'number' ? localTime(time, timezone).day : otherwise
  return { first: dayOf(start, always.first), last: dayOf(end, always.last) }
}
