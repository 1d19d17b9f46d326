import type { StatisticsAnswer, StatisticsQuery } from '../../api/analytics/statistics.ts'
import type { FastifyInstance } from 'fastify'
import { record, text, time, unused } from '../core/requests/schemas.ts'
import { addUp, namesOf, written } from './figures.ts'
import { hotels, spanOfSeconds } from './requests.ts'
import { sumsFor } from './sumsFor.ts'

const keysOfFigures = { type: 'array', items: text(200, 1), minItems: 1, maxItems: 1000 }

/** The numbers behind tables and charts. */
export function statistics(app: FastifyInstance) {
  app.post(
    '/qvStatistic/getStatistics',
    {
      schema: {
        body: record<StatisticsQuery>(
          { quorls: hotels, types: keysOfFigures, minDate: time, maxDate: time },
          { groupQuorls: { type: 'boolean' }, period: unused, sumTypes: unused },
        ),
      },
    },
    async (request): Promise<StatisticsAnswer> => {
      const { types, minDate, maxDate, groupQuorls } = request.body
      const named = request.body.quorls.map(Number)
      const quorlIDs = [...new Set(named)]
      const keys = [...new Set(types)]
      const span = spanOfSeconds(request, minDate, maxDate)
      const [quorlID = 0] = quorlIDs
      const asksForPeople = named.length === 2 && quorlIDs.length === 1
      const sums = await sumsFor(request, keys, quorlIDs, span, asksForPeople)
      if (!groupQuorls) return { success: true, result: written(addUp(sums)) }
      const result = Object.fromEntries([...sums].map(([ID, figures]) => [ID, written(figures)]))
      if (!asksForPeople) return { success: true, result }
      return { success: true, result: { [quorlID]: result }, names: namesOf(app.db, 'users', [...sums.keys()]) }
    },
  )
}
