import type { DaysInTexts, EntryChartRequest } from '../../../api/analytics/entryCharts.ts'
import type { FastifyRequest } from 'fastify'
import { namedQuorl, type Asker } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { idOrNothing, textOrNull } from '../../core/requests/schemas.ts'
import { readDay } from '../../core/time/localTime.ts'
import type { Span } from '../figure.ts'
import { always, spanOfSeconds } from '../requests.ts'
import { openFigures } from '../rights.ts'
import type { Asked } from './countedEntries.ts'
import { familiesOf } from './families.ts'

export const ofChart = { type: textOrNull(60), quorlID: idOrNothing }

/** What is asked of one hotel. Refuses whoever may not see it. */
export function askedEntries(asker: Asker, quorlID: number, type: string | null | undefined, span: Span): Asked {
  const open = openFigures(asker, [quorlID]).get(quorlID)
  const families = familiesOf(asker.server.db, quorlID).filter(
    family => open?.has(family.tool) && (!type || family.type === type),
  )
  if (!families.length) throw new Refusal(403, 'You are not allowed to do this.')
  return { quorlIDs: [quorlID], lists: families.map(({ list }) => list.list), span }
}

/** The running hotel where a chart names none. */
export const hotelOf = (request: FastifyRequest, { quorlID }: EntryChartRequest): number =>
  Number(quorlID) || namedQuorl(request)

const day = textOrNull(20)
export const daysInTexts = { minDate: day, maxDate: day }
export const ofDays = { ...ofChart, ...daysInTexts, includeDoneInTimespan: { type: 'boolean' } }

export const spanOfTexts = ({ minDate, maxDate }: DaysInTexts): Span => ({
  first: readDay(minDate) ?? always.first,
  last: readDay(maxDate) ?? always.last,
})

export const askedInTexts = (request: FastifyRequest, body: EntryChartRequest & DaysInTexts): Asked =>
  askedEntries(request, hotelOf(request, body), body.type, spanOfTexts(body))

export const askedInSeconds = (
  request: FastifyRequest,
  body: EntryChartRequest & { start?: number; end?: number },
): Asked => askedEntries(request, hotelOf(request, body), body.type, spanOfSeconds(request, body.start, body.end))
