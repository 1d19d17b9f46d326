import type { StatTableName } from '../../../api/analytics/columns.ts'
import type { TableExportRequest } from '../../../api/analytics/export.ts'
import type { RangeMetrics } from '../../../api/analytics/calculateTable.ts'
import { metricKeysOf, type MetricTableData } from '../../../api/analytics/tableByName.ts'
import { quorlIDsOf, kindOfRows } from '../../../api/analytics/tableSettings.ts'
import type { Database } from '../../core/data/database.ts'
import { HttpError } from '../../core/httpError.ts'
import { parseDay } from '../../core/time/localTime.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import type { ReportContext } from '../../entries/reports/report.ts'
import { labelsOfQuorl } from '../../operations/labels/labels.ts'
import { countActivity } from '../activity.ts'
import { loadCompletion } from '../entries/completion.ts'
import type { DayRange } from '../metric.ts'
import { addUp, toTexts, toTextsByID } from '../metrics.ts'
import { requireMetricAccess } from '../rights.ts'
import { loadMetrics } from '../loadMetrics.ts'

type TableParams = TableExportRequest['reportParams']

interface TableData extends MetricTableData {
  /** Names of the rows if they are tasks. */
  titles?: Map<string, string>
}

const uniqueIDs = (IDs: (number | string)[]) => [...new Set(IDs.map(Number))]

/** Parses a period, or throws. `days` is its length. */
export function parseDates(startDate: string, endDate: string): { span: DayRange; days: number } {
  const first = parseDay(startDate)
  const last = parseDay(endDate)
  if (first === undefined || last === undefined) throw new HttpError(400, 'Please enter a valid date')
  return { span: { first, last }, days: last - first + 1 }
}

/** Loads the number of users or devices of each hotel. */
function loadActivity(reader: ReportContext, what: 'people' | 'devices', quorlIDs: number[]): MetricTableData {
  requireMetricAccess(reader, 'member', quorlIDs)
  const now = unixNow()
  const { result, all } = countActivity(
    reader.server.db,
    what,
    quorlIDs,
    now - 30 * secondsPerDay,
    now - 7 * secondsPerDay,
  )
  const metrics = result.map(({ quorlID, ...counts }) => [quorlID, toTexts(counts)])
  return { now: { days: 1, metrics: Object.fromEntries(metrics), all: toTexts(all) } }
}

/** Loads how many items of the checklist of each task were answered. */
async function loadChecklists(reader: ReportContext, quorlIDs: number[], params: TableParams): Promise<TableData> {
  const { startDate, endDate, filters = {} } = params
  const { result, all } = await loadCompletion(reader, quorlIDs, parseDates(startDate, endDate).span, filters)
  const metrics = result.map(({ taskID, total, done }) => [taskID, toTexts({ total, done })])
  const hiddenTitle = reader.texts.t('No access', 'statistic')
  const titles = new Map(result.map(({ taskID, title }) => [String(taskID), title ?? hiddenTitle]))
  return { now: { days: 1, metrics: Object.fromEntries(metrics), all: toTexts(all) }, titles }
}

/** Returns the hotel's housekeeping labels for the table that has a column for each label. */
export function labelsOf(db: Database, table: StatTableName, [quorlID = 0]: number[]) {
  if (table !== 'credits_table_1') return undefined
  return labelsOfQuorl(db, quorlID, 'housekeeping').filter(({ activationStatus }) => activationStatus === 'activated')
}

/** Loads the data of a statistics table for an export, as the app does for its own tables. */
export async function loadTableData(reader: ReportContext, params: TableParams): Promise<TableData> {
  const { table } = params
  const quorlIDs = uniqueIDs(quorlIDsOf(params))
  if (table === 'activeUsersTableModule') return loadActivity(reader, 'people', quorlIDs)
  if (table === 'activeDevicesTableModule') return loadActivity(reader, 'devices', quorlIDs)
  if (table === 'taskCompletionTableModule') return loadChecklists(reader, quorlIDs, params)
  return loadDailyMetrics(reader, quorlIDs, params)
}

/** Loads the metrics of two clusters, or those of hotels or users with an optional comparison period. */
async function loadDailyMetrics(reader: ReportContext, quorlIDs: number[], params: TableParams): Promise<TableData> {
  const { table, byPerson, startDate, endDate, startDateCompare, endDateCompare } = params
  const labels = labelsOf(reader.server.db, table, quorlIDs)
  const keys = metricKeysOf(table, { ...params, labels })
  if (kindOfRows(table, params, byPerson) === 'area') {
    return { now: await loadClusters(reader, keys, params), labels }
  }

  async function loadPeriod(firstDate: string, lastDate: string): Promise<RangeMetrics> {
    const { span, days } = parseDates(firstDate, lastDate)
    const sums = await loadMetrics(reader, keys, quorlIDs, span, byPerson ? 'user' : 'hotel')
    return { days, metrics: toTextsByID(sums) }
  }
  const now = await loadPeriod(startDate, endDate)
  if (!startDateCompare || !endDateCompare) return { now, labels }
  const before = await loadPeriod(startDateCompare, endDateCompare)
  return { now, before, labels }
}

/** Loads the total of each of the two clusters that a table compares. */
async function loadClusters(reader: ReportContext, keys: string[], params: TableParams): Promise<RangeMetrics> {
  const { area, areaCompare, startDate, endDate } = params
  const { span, days } = parseDates(startDate, endDate)
  const metrics: RangeMetrics['metrics'] = {}
  for (const { name, quorlIDs } of [area!, areaCompare!]) {
    const sums = await loadMetrics(reader, keys, uniqueIDs(quorlIDs), span, 'hotel')
    metrics[name] = toTexts(addUp(sums))
  }
  return { days, metrics }
}
