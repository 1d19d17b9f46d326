import type { DoneTimeAnswer, EntryDaysRequest } from '../../../api/analytics/entryCharts.ts'
import type { FastifyInstance } from 'fastify'
import { record } from '../../core/requests/schemas.ts'
import { askedInTexts, ofDays } from './asked.ts'
import { cameUp, countEntries, resolutionTime, wereDone } from './countedEntries.ts'

/** In hours: within the shift, the day, the week, the month. */
const spans = [1, 2, 4, 8, 24, 48, 72, 168, 720]

const within = (from: string) => `SELECT
  ${spans.map(hours => `total(isDone AND ${resolutionTime} <= ${hours * 3600}) AS within${hours}`).join()},
  count(*) AS count FROM ${from}`
const ofCreated = within(cameUp)
/** With what was created in these days, but not done in them. */
const ofTimespan = within(`(
  SELECT isDone, stateTime, begins FROM ${wereDone}
  UNION ALL SELECT 0, stateTime, begins FROM ${cameUp} WHERE NOT (isDone AND stateTime >= $start AND stateTime < $end))`)

/** Which share of the entries was done within an hour, two ... */
export function doneTimes(app: FastifyInstance) {
  app.post(
    '/tmStatistic/doneTimePercent',
    { schema: { body: record<EntryDaysRequest>({}, ofDays) } },
    async (request): Promise<DoneTimeAnswer> => {
      const select = request.body.includeDoneInTimespan ? ofTimespan : ofCreated
      const [row] = countEntries<Record<string, number>>(app.db, askedInTexts(request, request.body), select)
      const count = row?.count
      return {
        success: true,
        doneAfterTime: count
          ? spans.map(timeInHours => ({
              timeInHours,
              donePercent: Math.round((row[`within${timeInHours}`]! / count) * 100),
            }))
          : [],
      }
    },
  )
}
