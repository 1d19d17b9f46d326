import type { DoneTimeAnswer, EntryDaysRequest } from '../../../api/analytics/entryCharts.ts'
import type { FastifyInstance } from 'fastify'
import { objectSchema } from '../../core/requests/schemas.ts'
import { entriesByDates, dailyChartProperties } from './requireEntries.ts'
import { createdSql, queryEntries, resolutionSecondsSql, doneSql } from './queryEntries.ts'

/** Time limits within which entries were done, in hours: from one hour to 30 days. */
const hourLimits = [1, 2, 4, 8, 24, 48, 72, 168, 720]

const countsWithinSql = (from: string) => `SELECT
  ${hourLimits.map(hours => `total(isDone AND ${resolutionSecondsSql} <= ${hours * 3600}) AS within${hours}`).join()},
  count(*) AS count FROM ${from}`
const createdEntriesSql = countsWithinSql(createdSql)
/** SQL: entries that were done in the period, and those that were created in it but not done. */
const doneEntriesSql = countsWithinSql(`(
  SELECT isDone, stateTime, begins FROM ${doneSql}
  UNION ALL SELECT 0, stateTime, begins FROM ${createdSql} WHERE NOT (isDone AND stateTime >= $start AND stateTime < $end))`)

/** Route for the percentage of entries that were done within one hour, two hours, and so on. */
export function doneTimeRoutes(app: FastifyInstance) {
  app.post(
    '/tmStatistic/doneTimePercent',
    { schema: { body: objectSchema<EntryDaysRequest>({}, dailyChartProperties) } },
    async (request): Promise<DoneTimeAnswer> => {
      const selection = entriesByDates(request, request.body)
      const select = request.body.includeDoneInTimespan ? doneEntriesSql : createdEntriesSql
      const [counts] = queryEntries<Record<string, number>>(app.db, selection, select)
      if (!counts?.count) return { success: true, doneAfterTime: [] }
      const percentOfAll = (count: number) => Math.round((count / counts.count!) * 100)
      const doneAfterTime = hourLimits.map(timeInHours => ({
        timeInHours,
        donePercent: percentOfAll(counts[`within${timeInHours}`]!),
      }))
      return { success: true, doneAfterTime }
    },
  )
}
