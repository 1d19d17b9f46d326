import { hasValue } from '../../../api/common.ts'
import type { TaskStatisticsAnswer, TaskStatisticsRequest } from '../../../api/analytics/entryCharts.ts'
import type { FastifyInstance } from 'fastify'
import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import { sessionOf, type RequestContext } from '../../core/org/access.ts'
import { objectSchema, scalarSchema, stringSchema, timeSchema } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import { tasksList } from '../../tasks/taskLists.ts'
import { isDueSql } from '../../tasks/documents/checklistDays.ts'
import { isReadableSql } from '../../tasks/rights.ts'
import type { DayRange } from '../metric.ts'
import { hotels, rangeOfTimes } from '../requests.ts'
import { requireMetricAccess } from '../rights.ts'
import { createdSql, queryEntries } from './queryEntries.ts'

/** The number of checklists to answer: one for each recipient, if each has to do the task. */
const recipientCountSql = `iif(mode = 'each', (
  SELECT count(*) FROM taskRecipients WHERE taskRecipients.eventID = taskDays.eventID AND state != 'inactive'), 1)`
const answerCountSql = `(SELECT count(*) FROM questResponses
  WHERE kind = 'task' AND entryID = taskDays.taskID AND dayID = taskDays.dayID AND state = 'done')`

/** Counts all tasks for users who may see the metrics, but returns titles only to those who may read them. */
const selectSql = `
  SELECT tasks.ID AS taskID, tasks.quorlID, coalesce(max(questCount), 0) AS total,
    iif(max(${isReadableSql.replaceAll('?1', '$reader')}), newest.title, NULL) AS title,
    total(questCount * ${recipientCountSql}) FILTER (WHERE ${isDueSql}) AS questions, total(${answerCountSql}) AS answered,
    count(*) FILTER (WHERE repeatType != 'noRepeat' AND NOT taskDays.isDone) AS pending
  FROM ${createdSql} AS entry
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
  questions: number
  answered: number
  pending: number
}

const maxRows = 1000
const hotelsPerBatch = 1

/** Converts an optional flag to 0 or 1, or to null if it is absent. */
function toFlag(value: unknown): number | null {
  if (value === undefined || value === null || value === '') return null
  return hasValue(value) ? 1 : 0
}

/** Returns which part of the questions of a task was answered, from 0 to 1. */
const shareOf = ({ questions, answered }: Row) => (questions ? Math.min(1, answered / questions) : 0)

function compareRows(a: Row, b: Row): number {
  return shareOf(a) - shareOf(b) || (a.title ?? '').localeCompare(b.title ?? '')
}

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

type Filters = Pick<TaskStatisticsRequest, 'types' | 'repeated' | 'checklist'>

/** Returns the completion of the checklists of tasks. */
export async function loadCompletion(
  request: RequestContext,
  quorlIDs: number[],
  span: DayRange,
  { types, repeated, checklist }: Filters,
): Promise<Omit<TaskStatisticsAnswer, 'success'>> {
  requireMetricAccess(request, 'tasks2', quorlIDs)
  const filters = {
    types: JSON.stringify([types ?? []].flat().filter(Boolean)),
    repeated: toFlag(repeated),
    hasChecklist: toFlag(checklist) ?? 1,
    reader: sessionOf(request).userID,
    now: unixNow(),
  }
  const rows: Row[] = []
  for await (const batch of inBatches(quorlIDs, hotelsPerBatch)) {
    const selection = { quorlIDs: batch, lists: [tasksList.list], span }
    rows.push(...queryEntries<Row>(request.server.db, selection, selectSql, filters))
  }

  // Leave out checklists that weren't due yet.
  const dueRows = rows.filter(({ questions, total }) => questions || !total)
  // The tasks with the most unanswered questions come first.
  const result = dueRows.sort(compareRows).map(row => ({
    taskID: row.taskID,
    quorlID: row.quorlID,
    title: row.title ?? undefined,
    total: row.total,
    done: Math.round(shareOf(row) * row.total * 100) / 100,
  }))
  return {
    result: result.slice(0, maxRows),
    all: { total: sum(result.map(({ total }) => total)), done: sum(result.map(({ done }) => done)) },
    pendingScheduled: sum(rows.map(({ pending }) => pending)),
    count: result.length,
  }
}

const types = { anyOf: [{ type: 'array', items: stringSchema(60), maxItems: 50 }, stringSchema(60), { type: 'null' }] }
export const completionFilters = { types, repeated: scalarSchema, checklist: scalarSchema }

export function completionRoutes(app: FastifyInstance) {
  app.post(
    '/tasks2/getStatistics',
    {
      schema: {
        body: objectSchema<TaskStatisticsRequest>(
          { quorls: hotels, minDate: timeSchema, maxDate: timeSchema },
          completionFilters,
        ),
      },
    },
    async (request): Promise<TaskStatisticsAnswer> => {
      const { quorls, minDate, maxDate, ...filters } = request.body
      const quorlIDs = [...new Set(quorls.map(Number))]
      const span = rangeOfTimes(request, minDate, maxDate)
      return { success: true, ...(await loadCompletion(request, quorlIDs, span, filters)) }
    },
  )
}
