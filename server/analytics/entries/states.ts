import type { StatesAnswer, StatesRequest } from '../../../api/analytics/entryCharts.ts'
import type { TaskState } from '../../../api/tasks/taskStates.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../../core/org/access.ts'
import { objectSchema, timeSchema } from '../../core/requests/schemas.ts'
import { textsFor } from '../../core/texts.ts'
import { entriesByTimes, chartProperties } from './requireEntries.ts'
import { createdSql, queryEntries } from './queryEntries.ts'

/**
 * Colours of the states, in the order in which a task passes through them. Overdue entries are counted in their actual
 * state.
 */
const colors: Record<Exclude<TaskState, 'expired'>, string> = {
  inDispatch: '#990099',
  pending: '#FF9900',
  inProgress: '#3366CC',
  inProcess: '#0099C6',
  inEvaluation: '#AAAA11',
  done: '#109618',
}

const selectSql = `SELECT state, count(*) AS value FROM ${createdSql} GROUP BY state`

/** Route that counts the entries created in a period by their current state. */
export function countByStateRoutes(app: FastifyInstance) {
  const flag = { type: 'boolean' }
  app.post(
    '/tmStatistic/getTmStates',
    {
      schema: {
        body: objectSchema<StatesRequest>(
          {},
          { ...chartProperties, start: timeSchema, end: timeSchema, hideDone: flag, hideInDispatch: flag },
        ),
      },
    },
    async (request): Promise<StatesAnswer> => {
      const { hideDone, hideInDispatch } = request.body
      const rows = queryEntries<{ state: string; value: number }>(
        app.db,
        entriesByTimes(request, request.body),
        selectSql,
      )
      const values = new Map(rows.map(({ state, value }) => [state, value]))
      if (hideDone) values.delete('done')
      if (hideInDispatch) values.delete('inDispatch')

      const { t, locale } = textsFor(app.db, sessionOf(request).userID)
      const total = [...values.values()].reduce((sum, value) => sum + value, 0)
      const data: StatesAnswer['data'] = []
      for (const [state, color] of Object.entries(colors)) {
        const value = values.get(state)
        if (value) data.push({ state: state as TaskState, label: t(`${state}TaskState`, 'tasks'), value, color })
      }
      return { success: true, data, center: total.toLocaleString(locale) }
    },
  )
}
