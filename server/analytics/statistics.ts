import type { Figures, StatisticsAnswer, StatisticsQuery } from '../../api/figures/statistics.ts'
import type { FastifyInstance } from 'fastify'
import { timezoneOfQuorl } from '../core/house/people.ts'
import { namedQuorl } from '../core/requests/access.ts'
import { id, record, text, time } from '../core/requests/schemas.ts'
import { localTime } from '../core/time/localTime.ts'
import { addUp } from './figures.ts'
import { sumsFor } from './sumsFor.ts'

export const written = (figures: Record<string, number>): Figures =>
  Object.fromEntries(Object.entries(figures).map(([key, value]) => [key, String(value)]))

const list = (items: object) => ({ type: 'array', items, minItems: 1, maxItems: 1000 })

/** The numbers behind tables and charts. */
export function statistics(app: FastifyInstance) {
  app.post<{ Body: StatisticsQuery }>(
    '/qvStatistic/getStatistics',
    {
      schema: {
        body: record(
          { quorls: list(id), types: list(text(200, 1)), minDate: time, maxDate: time },
          { groupQuorls: { type: 'boolean' } },
        ),
      },
    },
    async (request): Promise<StatisticsAnswer> => {
      const { types, minDate, maxDate, groupQuorls } = request.body
      const named = request.body.quorls.map(Number)
      const quorlIDs = [...new Set(named)]
      const keys = [...new Set(types)]
      const timezone = timezoneOfQuorl(app.db, namedQuorl(request))
      const span = { first: localTime(minDate, timezone).day, last: localTime(maxDate, timezone).day }
      const [quorlID = 0] = quorlIDs
      const asksForPeople = named.length === 2 && quorlIDs.length === 1
      const sums = await sumsFor(request, keys, quorlIDs, span, asksForPeople)
      if (!groupQuorls) return { success: true, result: written(addUp(sums)) }
      const result = Object.fromEntries([...sums].map(([ID, figures]) => [ID, written(figures)]))
      return { success: true, result: asksForPeople ? { [quorlID]: result } : result }
    },
  )
}
