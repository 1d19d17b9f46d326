import type { DaysInTexts, EntryChartRequest } from '../../../api/analytics/entryCharts.ts'
import type { FastifyRequest } from 'fastify'
import { currentQuorl, type RequestContext } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { optionalIdSchema, nullableStringSchema } from '../../core/requests/schemas.ts'
import { parseDay } from '../../core/time/localTime.ts'
import type { DayRange } from '../metric.ts'
import { allDays, rangeOfTimes } from '../requests.ts'
import { metricAccess } from '../rights.ts'
import type { EntrySelection } from './queryEntries.ts'
import { familiesOf } from './families.ts'

export const chartProperties = { type: nullableStringSchema(60), quorlID: optionalIdSchema }

/** Returns the selection of entries in one hotel. Throws if the user has no access to their metrics. */
export function requireEntries(
  request: RequestContext,
  quorlID: number,
  type: string | null | undefined,
  span: DayRange,
): EntrySelection {
  const accessibleTools = metricAccess(request, [quorlID]).get(quorlID)
  const families = familiesOf(request.server.db, quorlID).filter(family => {
    const isRequested = !type || family.type === type
    return isRequested && accessibleTools?.has(family.tool)
  })
  if (!families.length) throw new HttpError(403, 'You don’t have permission to do this.')
  return { quorlIDs: [quorlID], lists: families.map(({ list }) => list.list), span }
}

/** Returns the hotel of a chart, by default the one that is open in the app. */
export const requestedHotel = (request: FastifyRequest, { quorlID }: EntryChartRequest): number =>
  Number(quorlID) || currentQuorl(request)

const day = nullableStringSchema(20)
export const dateProperties = { minDate: day, maxDate: day }
export const dailyChartProperties = {
  ...chartProperties,
  ...dateProperties,
  includeDoneInTimespan: { type: 'boolean' },
}

export const rangeOfDates = ({ minDate, maxDate }: DaysInTexts): DayRange => ({
  first: parseDay(minDate) ?? allDays.first,
  last: parseDay(maxDate) ?? allDays.last,
})

export const entriesByDates = (request: FastifyRequest, body: EntryChartRequest & DaysInTexts): EntrySelection =>
  requireEntries(request, requestedHotel(request, body), body.type, rangeOfDates(body))

export const entriesByTimes = (
  request: FastifyRequest,
  body: EntryChartRequest & { start?: number; end?: number },
): EntrySelection =>
  requireEntries(request, requestedHotel(request, body), body.type, rangeOfTimes(request, body.start, body.end))
