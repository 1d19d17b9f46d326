import type { EntryDaysRequest, PriorityAnswer } from '../../../api/analytics/entryCharts.ts'
import type { FastifyInstance } from 'fastify'
import { record } from '../../core/requests/schemas.ts'
import { hour } from '../../core/time/time.ts'
import { priorities } from '../../tasks/reading/record.ts'
import { askedInTexts, ofDays } from './asked.ts'
import { cameUp, countEntries, doneSince, resolutionTime, wereDone } from './countedEntries.ts'

const created = `SELECT priority, count(*) AS count FROM ${cameUp} GROUP BY priority`
const doneIn = (from: string) =>
  `SELECT priority, count(*) AS count, avg(${resolutionTime}) AS time FROM ${from} GROUP BY priority`
const done = { since: doneIn(doneSince), inTimespan: doneIn(wereDone) }

interface Row {
  priority: number
  count: number
  time: number
}

/** How much of what was how pressing, and how long that took. */
export function byPriority(app: FastifyInstance) {
  app.post(
    '/tmStatistic/repairsByPriority',
    { schema: { body: record<EntryDaysRequest>({}, ofDays) } },
    async (request): Promise<PriorityAnswer> => {
      const asked = askedInTexts(request, request.body)
      const rows = (select: string) =>
        new Map(countEntries<Row>(app.db, asked, select).map(row => [priorities[row.priority], row]))
      const all = rows(created)
      const finished = rows(request.body.includeDoneInTimespan ? done.inTimespan : done.since)
      return {
        success: true,
        // The most pressing first.
        res: priorities
          .filter(priority => all.has(priority) || finished.has(priority))
          .map(priority => {
            const { count = 0, time } = finished.get(priority) ?? {}
            return {
              Priorität: priority,
              Anzahl: all.get(priority)?.count ?? 0,
              'Anzahl erledigt': count,
              'Stunden bis erledigt': time === undefined ? ('' as const) : Math.round((time / hour) * 10) / 10,
            }
          })
          .reverse(),
      }
    },
  )
}
