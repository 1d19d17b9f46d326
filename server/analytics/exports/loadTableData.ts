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
import { addUp, toTexts } from '../metrics.ts'
import { requireMetricAccess } from '../rights.ts'
import { loadMetrics } from '../loadMetrics.ts'

const numbersOf = (IDs: (number | string)[]) => [...new Set(IDs.map(Number))]

function parseDates(startDate: string, endDate: string): DayRange & { days: number } {
  const [first, last] = [parseDay(startDate), parseDay(endDate)]
  if (first === undefined || last === undefined) throw new HttpError(400, 'Please enter a valid date')
  return { first, last, days: last - first + 1 }
}

function loadActivity(reader: ReportContext, what: 'people' | 'devices', quorlIDs: number[]): MetricTableData {
  requireMetricAccess(reader, 'member', quorlIDs)
  const [last30, last7] = [30, 7].map(days => unixNow() - days * secondsPerDay) as [number, number]
  const { result, all } = countActivity(reader.server.db, what, quorlIDs, last30, last7)
  const metrics = result.map(({ quorlID, ...counts }) => [quorlID, toTexts(counts)])
  return { now: { days: 1, metrics: Object.fromEntries(metrics), all: toTexts(all) } }
}

type Asked = TableExportRequest['reportParams']

async function loadChecklists(reader: ReportContext, quorlIDs: number[], { startDate, endDate, filters = {} }: Asked) {
  const { result, all } = await loadCompletion(reader, quorlIDs, parseDates(startDate, endDate), filters)
  const metrics = result.map(({ taskID, total, done }) => [taskID, toTexts({ total, done })])
  const hidden = reader.texts.t('No access', 'statistic')
  const titles = new Map(result.map(({ taskID, title }) => [String(taskID), title ?? hidden]))
  return { now: { days: 1, metrics: Object.fromEntries(metrics), all: toTexts(all) }, titles }
}

interface TableData extends MetricTableData {
  /** Names of the rows if they are tasks. */
  titles?: Map<string, string>
}

/** Returns the hotel's housekeeping labels for the table that has a column for each label. */
export const labelsOf = (db: Database, table: StatTableName, [quorlID = 0]: number[]) =>
  table === 'credits_table_1'
    ? labelsOfQuorl(db, quorlID, 'housekeeping').filter(({ activationStatus }) => activationStatus === 'activated')
    : undefined

/** Loads the data of a statistics table for an export, as the app does for its own tables. */
export async function loadTableData(reader: ReportContext, params: Asked): Promise<TableData> {
  const { db } = reader.server
  const { table, area, areaCompare, byPerson, startDate, endDate, startDateCompare, endDateCompare } = params
  const quorlIDs = numbersOf(quorlIDsOf(params))
  if (table === 'activeUsersTableModule') return loadActivity(reader, 'people', quorlIDs)
  if (table === 'activeDevicesTableModule') return loadActivity(reader, 'devices', quorlIDs)
  if (table === 'taskCompletionTableModule') return loadChecklists(reader, quorlIDs, params)

  const labels = labelsOf(db, table, quorlIDs)
  const keys = metricKeysOf(table, { ...params, labels })
  const read = async (hotels: number[], span: DayRange) => loadMetrics(reader, keys, hotels, span, byPerson)

  const { days, ...span } = parseDates(startDate, endDate)
  if (area && areaCompare && kindOfRows(table, params, byPerson) === 'area') {
    const metrics: RangeMetrics['metrics'] = {}
    for (const { name, quorlIDs } of [area, areaCompare]) {
      metrics[name] = toTexts(addUp(await read(numbersOf(quorlIDs), span)))
    }
    return { now: { days, metrics }, labels }
  }
  async function rowsOf(from: string, to: string): Promise<RangeMetrics> {
    const { days, ...span } = parseDates(from, to)
    const sums = await read(quorlIDs, span)
    return { days, metrics: Object.fromEntries([...sums].map(([ID, one]) => [ID, toTexts(one)])) }
  }
  return {
    now: await rowsOf(startDate, endDate),
    before: startDateCompare && endDateCompare ? await rowsOf(startDateCompare, endDateCompare) : undefined,
    labels,
  }
}
