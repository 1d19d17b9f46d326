import type { StatisticsAnswer, StatisticsQuery } from '../../api/analytics/statistics.ts'
import type { FastifyInstance } from 'fastify'
import { objectSchema, stringSchema, timeSchema, unused } from '../core/requests/schemas.ts'
import { addUp, namesByID, toTexts } from './metrics.ts'
import { hotels, rangeOfTimes } from './requests.ts'
import { loadMetrics } from './loadMetrics.ts'

const keysSchema = { type: 'array', items: stringSchema(200, 1), minItems: 1, maxItems: 1000 }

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
      const { types, minDate, maxDate, groupQuorls } = request.body
      const requestedIDs = request.body.quorls.map(Number)
      const quorlIDs = [...new Set(requestedIDs)]
      const keys = [...new Set(types)]
      const span = rangeOfTimes(request, minDate, maxDate)
      // A request that names the same hotel twice is for the metrics of its users.
      const isByUser = requestedIDs.length === 2 && quorlIDs.length === 1
      const sums = await loadMetrics(request, keys, quorlIDs, span, isByUser)
      if (!groupQuorls) return { success: true, result: toTexts(addUp(sums)) }
      const result = Object.fromEntries([...sums].map(([ID, metrics]) => [ID, toTexts(metrics)]))
      if (!isByUser) return { success: true, result }
      const names = namesByID(app.db, 'users', [...sums.keys()])
      return { success: true, result: { [quorlIDs[0]!]: result }, names }
    },
  )
}
