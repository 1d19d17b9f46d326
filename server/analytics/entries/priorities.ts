import type { EntryDaysRequest, PriorityAnswer } from '../../../api/analytics/entryCharts.ts'
import type { FastifyInstance } from 'fastify'
import { objectSchema } from '../../core/requests/schemas.ts'
import { secondsPerHour } from '../../core/time/time.ts'
import { priorities } from '../../tasks/reading/record.ts'
import { entriesByDates, dailyChartProperties } from './requireEntries.ts'
import { createdSql, queryEntries, createdAndDoneSql, resolutionSecondsSql, doneSql } from './queryEntries.ts'

const createdCountsSql = `SELECT priority, count(*) AS count FROM ${createdSql} GROUP BY priority`
const doneCountsSql = (from: string) =>
  `SELECT priority, count(*) AS count, avg(${resolutionSecondsSql}) AS time FROM ${from} GROUP BY priority`
const done = { since: doneCountsSql(createdAndDoneSql), inTimespan: doneCountsSql(doneSql) }

interface Row {
  priority: number
  count: number
  time: number
}

/** Route that returns the number of entries by priority, and how long they took. */
export function countByPriorityRoutes(app: FastifyInstance) {
  app.post(
    '/tmStatistic/repairsByPriority',
    { schema: { body: objectSchema<EntryDaysRequest>({}, dailyChartProperties) } },
    async (request): Promise<PriorityAnswer> => {
      const selection = entriesByDates(request, request.body)
      const rows = (select: string) =>
        new Map(queryEntries<Row>(app.db, selection, select).map(row => [priorities[row.priority], row]))
      const all = rows(createdCountsSql)
      const finished = rows(request.body.includeDoneInTimespan ? done.inTimespan : done.since)
      return {
        success: true,
        // The highest priority first.
        res: priorities
          .filter(priority => all.has(priority) || finished.has(priority))
          .map(priority => {
            const { count = 0, time } = finished.get(priority) ?? {}
            return {
              Priorität: priority,
              Anzahl: all.get(priority)?.count ?? 0,
              'Anzahl erledigt': count,
              'Stunden bis erledigt':
                time === undefined ? ('' as const) : Math.round((time / secondsPerHour) * 10) / 10,
            }
          })
          .reverse(),
      }
    },
  )
}
