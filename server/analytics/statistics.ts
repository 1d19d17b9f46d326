import type { Id } from '../../api/common.ts'
import type { StatisticsAnswer, StatisticsQuery } from '../../api/analytics/statistics.ts'
import type { FastifyInstance } from 'fastify'
import { objectSchema, stringSchema, timeSchema, unused } from '../core/requests/schemas.ts'
import { addUp, namesByID, toTexts, toTextsByID } from './metrics.ts'
import { hotels, rangeOfTimes } from './requests.ts'
import { loadMetrics } from './loadMetrics.ts'

const keysSchema = { type: 'array', items: stringSchema(200, 1), minItems: 1, maxItems: 1000 }

/**
 * Returns whether a request is for the metrics of a hotel's users. The app then sends the ID of the hotel twice, such as
 * `[7, 7]`.
 */
export function requestsUsers(quorls: Id[]): boolean {
  const [first, second] = quorls.map(Number)
  return quorls.length === 2 && first === second
}

/** Routes that return the metrics for tables and charts. */
export function metricTableRoutes(app: FastifyInstance) {
  app.post(
    '/qvStatistic/getStatistics',
    {
      schema: {
        body: objectSchema<StatisticsQuery>(
          { quorls: hotels, types: keysSchema, minDate: timeSchema, maxDate: timeSchema },
          { groupQuorls: { type: 'boolean' }, period: unused, sumTypes: unused },
        ),
      },
    },
    async (request): Promise<StatisticsAnswer> => {
      const { quorls, types, minDate, maxDate, groupQuorls } = request.body
      const quorlIDs = [...new Set(quorls.map(Number))]
      const keys = [...new Set(types)]
      const span = rangeOfTimes(request, minDate, maxDate)
      const by = requestsUsers(quorls) ? 'user' : 'hotel'
      const sums = await loadMetrics(request, keys, quorlIDs, span, by)
      if (!groupQuorls) return { success: true, result: toTexts(addUp(sums)) }
      if (by === 'hotel') return { success: true, result: toTextsByID(sums) }

      const [quorlID = 0] = quorlIDs
      const names = namesByID(app.db, 'users', [...sums.keys()])
      return { success: true, result: { [quorlID]: toTextsByID(sums) }, names }
    },
  )
}
