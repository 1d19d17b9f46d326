import type { StatTableName } from '../../../api/analytics/columns.ts'
import type { TableExportRequest } from '../../../api/analytics/export.ts'
import type { AnalyticsTool } from '../../../api/analytics/statistics.ts'
import { metricKeysOf } from '../../../api/analytics/tableByName.ts'
import { quorlIDsOf, type TableCluster } from '../../../api/analytics/tableSettings.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import type { ReportContext } from '../../entries/reports/report.ts'
import { dayText } from '../../operations/works/records.ts'
import { requireMetric } from '../metrics.ts'
import { metricAccess } from '../rights.ts'

type TableParams = TableExportRequest['reportParams']

/** The tools of tables that aren't based on daily metrics, to check the user's access. */
const fixedTools: Partial<Record<StatTableName, AnalyticsTool>> = {
  activeUsersTableModule: 'member',
  activeDevicesTableModule: 'member',
  taskCompletionTableModule: 'tasks2',
}

/** Returns the tools whose metrics are in a table. The user needs access to all of them. */
function toolsOf({ server }: ReportContext, params: TableParams): AnalyticsTool[] {
  const fixedTool = fixedTools[params.table]
  if (fixedTool) return [fixedTool]
  const metrics = metricKeysOf(params.table, params).map(key => requireMetric(server.db, key))
  return [...new Set(metrics.map(({ tool }) => tool))]
}

/**
 * Returns the hotels in a table of metrics that the user may currently see. If the table names no hotels, that is the
 * hotel of the report.
 */
export function accessibleHotels(reader: ReportContext, params: TableParams): number[] {
  const namedHotels = [...quorlIDsOf(params), ...(params.areaCompare?.quorlIDs ?? [])]
  const requestedIDs = namedHotels.length ? [...new Set(namedHotels.map(Number))] : [reader.quorlID]
  const access = metricAccess(reader, requestedIDs)
  const tools = toolsOf(reader, params)
  return requestedIDs.filter(ID => tools.every(tool => access.get(ID)?.has(tool)))
}

const dayTextAt = (time: number, { timezone }: ReportContext) => dayText(localTime(time, timezone).day)

/** Returns the day on which the oldest of these hotels was created. */
function creationDate(reader: ReportContext, hotels: number[]): string {
  const { time } = reader.server.db.get<{ time: number }>(
    'SELECT min(createTime) AS time FROM quorls WHERE ID IN (SELECT value FROM json_each(?))',
    JSON.stringify(hotels),
  )!
  return dayTextAt(time, reader)
}

/**
 * Reduces a stored table to what the user may see now. If it has no start date, the period begins when its oldest hotel
 * was created, and ends today.
 */
export function accessiblePart(reader: ReportContext, params: TableParams): TableParams {
  const hotels = accessibleHotels(reader, params)
  const isAccessible = (ID: number | string) => hotels.includes(Number(ID))
  const limitArea = (area?: TableCluster) => area && { ...area, quorlIDs: area.quorlIDs.filter(isAccessible) }
  return {
    ...params,
    quorlIds: params.quorlIds.length ? params.quorlIds.filter(isAccessible) : hotels,
    area: limitArea(params.area),
    areaCompare: limitArea(params.areaCompare),
    startDate: params.startDate || creationDate(reader, hotels),
    endDate: params.endDate || dayTextAt(unixNow(), reader),
  }
}
