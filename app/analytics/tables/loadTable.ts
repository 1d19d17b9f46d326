import type { StatTableName } from '@api/analytics/columns.ts'
import type { TaskStatisticsAnswer } from '@api/analytics/entryCharts.ts'
import { metricKeysOf, type MetricTableData } from '@api/analytics/tableByName.ts'
import { analyticsAccess } from '../analyticsAccess.ts'
import { loadActivity } from './loadActivity.ts'
import { loadCompletion } from './loadCompletion.ts'
import { loadMetrics } from './loadMetrics.ts'
import { quorlIDsOf, type TableSettings } from '@api/analytics/tableSettings.ts'

export interface TableData extends MetricTableData {
  /** Set instead of the metrics of hotels if the table has a row for each task. */
  tasks?: TaskStatisticsAnswer
  /** Names of users by their ID. */
  names?: Record<string, string>
}

/** Loaders of the tables that don't consist of daily metrics. */
const otherLoaders: Partial<Record<StatTableName, (settings: TableSettings) => Promise<TableData>>> = {
  activeUsersTableModule: settings => loadActivity('getActiveUsers', settings, 0),
  activeDevicesTableModule: settings => loadActivity('getActiveDevices', settings),
  taskCompletionTableModule: loadCompletion,
}

export const usesDailyMetrics = (table: StatTableName) => !otherLoaders[table]

/** Returns the hotel's housekeeping labels for the table that has a column for each label. */
export async function loadLabels(table: StatTableName, settings: TableSettings) {
  if (table !== 'credits_table_1') return undefined
  const [quorlID = ''] = quorlIDsOf(settings)
  const loadedLabels = analyticsAccess.hotel(quorlID)?.labels
  if (loadedLabels) return loadedLabels
  const { loadOperationsConfig } = await import('../loadOperationsConfig.ts')
  return (await loadOperationsConfig({ quorlID })).getActiveAvailableLabels()
}

export async function loadTable(table: StatTableName, settings: TableSettings, byPerson?: boolean): Promise<TableData> {
  const otherLoader = otherLoaders[table]
  if (otherLoader) return otherLoader(settings)
  const labels = await loadLabels(table, settings)
  return { ...(await loadMetrics(metricKeysOf(table, { ...settings, labels }), settings, byPerson)), labels }
}
