import type { StatesAnswer, StatesRequest } from '../../../api/analytics/entryCharts.ts'
import type { TaskState } from '../../../api/tasks/taskStates.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../../core/house/access.ts'
import { record, time } from '../../core/requests/schemas.ts'
import { textsFor } from '../../core/texts.ts'
import { askedInSeconds, ofChart } from './asked.ts'
import { cameUp, countEntries } from './countedEntries.ts'

/** As the work goes on. What is overdue keeps its state here. */
const colors: Record<Exclude<TaskState, 'expired'>, string> = {
  inDispatch: '#990099',
  pending: '#FF9900',
  inProgress: '#3366CC',
  inProcess: '#0099C6',
  inEvaluation: '#AAAA11',
  done: '#109618',
}

const select = `SELECT state, count(*) AS value FROM ${cameUp} GROUP BY state`

/** How far the entries have come that were created in these days. */
export function states(app: FastifyInstance) {
  const flag = { type: 'boolean' }
  app.post(
    '/tmStatistic/getTmStates',
    {
      schema: {
        body: record<StatesRequest>({}, { ...ofChart, start: time, end: time, hideDone: flag, hideInDispatch: flag }),
      },
    },
    async (request): Promise<StatesAnswer> => {
      const { hideDone, hideInDispatch } = request.body
      const rows = countEntries<{ state: string; value: number }>(app.db, askedInSeconds(request, request.body), select)
      const values = new Map(rows.map(({ state, value }) => [state, value]))
      if (hideDone) values.delete('done')
      if (hideInDispatch) values.delete('inDispatch')
      const { t, locale } = textsFor(app.db, sessionOf(request).userID)
      return {
        success: true,
        data: Object.entries(colors).flatMap(([state, color]) => {
          const value = values.get(state)
          return value ? { state: state as TaskState, label: t(`${state}TaskState`, 'tasks'), value, color } : []
        }),
        center: [...values.values()].reduce((sum, value) => sum + value, 0).toLocaleString(locale),
      }
    },
  )
}
