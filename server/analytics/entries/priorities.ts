import type { EntryDaysRequest, PriorityAnswer } from '../../../api/analytics/entryCharts.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { objectSchema } from '../../core/requests/schemas.ts'
import { secondsPerHour } from '../../core/time/time.ts'
import { priorities } from '../../tasks/reading/record.ts'
import { entriesByDates, dailyChartProperties } from './requireEntries.ts'
import {
  createdSql,
  queryEntries,
  createdAndDoneSql,
  resolutionSecondsSql,
  doneSql,
  type EntrySelection,
} from './queryEntries.ts'

const createdCountsSql = `SELECT priority, count(*) AS count FROM ${createdSql} GROUP BY priority`
const doneCountsSql = (from: string) =>
  `SELECT priority, count(*) AS count, avg(${resolutionSecondsSql}) AS time FROM ${from} GROUP BY priority`
const createdAndDoneCountsSql = doneCountsSql(createdAndDoneSql)
const doneInTimespanSql = doneCountsSql(doneSql)

interface Row {
  priority: number
  count: number
  /** Average resolution time in seconds. */
  time: number
}

/** Route that returns the number of entries by priority, and how long they took. */
export function countByPriorityRoutes(app: FastifyInstance) {
  app.post(
    '/tmStatistic/repairsByPriority',
    { schema: { body: objectSchema<EntryDaysRequest>({}, dailyChartProperties) } },
    async (request): Promise<PriorityAnswer> => {
      const selection = entriesByDates(request, request.body)
      const created = loadByPriority(app.db, selection, createdCountsSql)
      const select = request.body.includeDoneInTimespan ? doneInTimespanSql : createdAndDoneCountsSql
      const done = loadByPriority(app.db, selection, select)
      const usedPriorities = priorities.filter(priority => created.has(priority) || done.has(priority))
      // The fields of the response have German names.
      const res = usedPriorities.map(priority => ({
        Priorität: priority,
        Anzahl: created.get(priority)?.count ?? 0,
        'Anzahl erledigt': done.get(priority)?.count ?? 0,
        'Stunden bis erledigt': hoursText(done.get(priority)?.time),
      }))
      // The highest priority first.
      return { success: true, res: res.reverse() }
    },
  )
}

const loadByPriority = (db: Database, selection: EntrySelection, select: string) =>
  new Map(queryEntries<Row>(db, selection, select).map(row => [priorities[row.priority], row]))

/** Rounds a duration to tenths of an hour. Empty if nothing was done. */
function hoursText(seconds: number | undefined): number | '' {
  return seconds === undefined ? '' : Math.round((seconds / secondsPerHour) * 10) / 10
}
