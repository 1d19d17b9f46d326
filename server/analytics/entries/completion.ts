import { hasValue } from '../../../api/common.ts'
import type { TaskStatisticsAnswer, TaskStatisticsRequest } from '../../../api/analytics/entryCharts.ts'
import type { FastifyInstance } from 'fastify'
import { inPieces } from '../../core/aside/aside.ts'
import { sessionOf, type Asker } from '../../core/house/access.ts'
import { record, single, text, time } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import { tasksList } from '../../tasks/kinds.ts'
import { isDue } from '../../tasks/paper/checklistDays.ts'
import { isReadable } from '../../tasks/rights.ts'
import type { Span } from '../figure.ts'
import { hotels, spanOfSeconds } from '../requests.ts'
import { requireFigures } from '../rights.ts'
import { cameUp, countEntries } from './countedEntries.ts'

/** Where each recipient has a list to answer, there is as much more to do. */
const recipients = `iif(mode = 'each', (
  SELECT count(*) FROM taskRecipients WHERE taskRecipients.eventID = taskDays.eventID AND state != 'inactive'), 1)`
const answers = `(SELECT count(*) FROM questResponses
  WHERE kind = 'task' AND entryID = taskDays.taskID AND dayID = taskDays.dayID AND state = 'done')`

/** All tasks count for whoever may see the figures, their titles are for those who may read them. */
const select = `
  SELECT tasks.ID AS taskID, tasks.quorlID, coalesce(max(questCount), 0) AS total,
    iif(max(${isReadable.replaceAll('?1', '$reader')}), newest.title, NULL) AS title,
    total(questCount * ${recipients}) FILTER (WHERE ${isDue}) AS asked, total(${answers}) AS answered,
    count(*) FILTER (WHERE repeatType != 'noRepeat' AND NOT taskDays.isDone) AS pending
  FROM ${cameUp} AS entry
    JOIN taskDays ON taskDays.eventID = entry.eventID
    JOIN tasks ON tasks.ID = taskDays.taskID
    JOIN taskVersions ON taskVersions.ID = taskDays.versionID
    JOIN taskVersions AS newest ON newest.ID = tasks.versionID
    LEFT JOIN checklists ON checklists.ID = taskVersions.checklistID
  WHERE (taskVersions.checklistID IS NOT NULL) = $hasChecklist
    AND ($types = '[]' OR taskDays.type IN (SELECT value FROM json_each($types)))
    AND ($repeated IS NULL OR (repeatType != 'noRepeat') = $repeated)
  GROUP BY tasks.ID`

interface Row {
  taskID: number
  quorlID: number
  title: string | null
  total: number
  asked: number
  answered: number
  pending: number
}

const mostRows = 1000
const hotelsAtOnce = 1

/** A filter that is absent, or says yes or no. */
const yesOrNo = (value: unknown) =>
  value === undefined || value === null || value === '' ? null : Number(hasValue(value))

type Filters = Pick<TaskStatisticsRequest, 'types' | 'repeated' | 'checklist'>

/** How complete the checklists of tasks were. */
export async function completionOf(
  asker: Asker,
  quorlIDs: number[],
  span: Span,
  { types, repeated, checklist }: Filters,
): Promise<Omit<TaskStatisticsAnswer, 'success'>> {
  requireFigures(asker, 'tasks2', quorlIDs)
  const filters = {
    types: JSON.stringify([types ?? []].flat().filter(Boolean)),
    repeated: yesOrNo(repeated),
    hasChecklist: yesOrNo(checklist) ?? 1,
    reader: sessionOf(asker).userID,
    now: unixNow(),
  }
  const rows: Row[] = []
  for await (const few of inPieces(quorlIDs, hotelsAtOnce)) {
    const asked = { quorlIDs: few, lists: [tasksList.list], span }
    rows.push(...countEntries<Row>(asker.server.db, asked, select, filters))
  }
  const shareOf = ({ asked, answered }: Row) => (asked ? Math.min(1, answered / asked) : 0)
  const result = rows
    // A list of which no day is due yet says nothing.
    .filter(({ asked, total }) => asked || !total)
    .sort((a, b) => shareOf(a) - shareOf(b) || (a.title ?? '').localeCompare(b.title ?? ''))
    .map(row => ({
      taskID: row.taskID,
      quorlID: row.quorlID,
      title: row.title ?? undefined,
      total: row.total,
      done: Math.round(shareOf(row) * row.total * 100) / 100,
    }))
  const sumOf = <Item>(items: Item[], one: (item: Item) => number) => items.reduce((sum, item) => sum + one(item), 0)
  return {
    result: result.slice(0, mostRows),
    all: { total: sumOf(result, ({ total }) => total), done: sumOf(result, ({ done }) => done) },
    pendingScheduled: sumOf(rows, ({ pending }) => pending),
    count: result.length,
  }
}

const types = { anyOf: [{ type: 'array', items: text(60), maxItems: 50 }, text(60), { type: 'null' }] }
export const completionFilters = { types, repeated: single, checklist: single }

export function completion(app: FastifyInstance) {
  app.post(
    '/tasks2/getStatistics',
    {
      schema: {
        body: record<TaskStatisticsRequest>({ quorls: hotels, minDate: time, maxDate: time }, completionFilters),
      },
    },
    async (request): Promise<TaskStatisticsAnswer> => {
      const { quorls, minDate, maxDate, ...filters } = request.body
      const quorlIDs = [...new Set(quorls.map(Number))]
      const span = spanOfSeconds(request, minDate, maxDate)
      return { success: true, ...(await completionOf(request, quorlIDs, span, filters)) }
    },
  )
}
