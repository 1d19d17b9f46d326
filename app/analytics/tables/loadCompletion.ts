/*
 * Requests the completion counts of tasks for a period and reshapes them into the format of daily
 * metrics, with one row per task.
 */
import { ajax } from '@/core/requests/ajax.ts'
import type { Id } from '@api/common.ts'
import type { TaskStatisticsAnswer, TaskStatisticsRequest } from '@api/analytics/entryCharts.ts'
import { toTimeRange } from '../toTimeRange.ts'
import { countsToMetrics } from './countsToMetrics.ts'
import { quorlIDsOf, type TableSettings } from '@api/analytics/tableSettings.ts'

/** Loads the checklist completion of each task. */
export async function loadCompletion(settings: TableSettings) {
  const { startDate, endDate, filters } = settings
  const { minDate, maxDate } = toTimeRange(startDate, endDate)
  const query: TaskStatisticsRequest = { quorls: quorlIDsOf(settings), ...filters, minDate, maxDate }
  const tasks = await ajax('tasks2/getStatistics', { quiet: true }).post<TaskStatisticsAnswer>(query)
  // Picks the two counts, since `countsToMetrics` turns every value it gets into text.
  const rows = tasks.result.map(({ taskID, total, done }): [Id, Record<string, number>] => [taskID, { total, done }])
  // The whole answer is returned as well, because the rows keep nothing of a task but its ID and
  // counts.
  return { now: countsToMetrics(rows, tasks.all), tasks }
}
