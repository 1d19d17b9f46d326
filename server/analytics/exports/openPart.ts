import type { StatTableName } from '../../../api/analytics/columns.ts'
import type { FigureExportRequest } from '../../../api/analytics/export.ts'
import type { AnalyticsTool } from '../../../api/analytics/statistics.ts'
import { keysOf } from '../../../api/analytics/tableByName.ts'
import { hotelsOf, type TableArea } from '../../../api/analytics/tableSettings.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import type { Reader } from '../../entries/reports/report.ts'
import { dayText } from '../../operations/works/records.ts'
import { requireMetric } from '../figures.ts'
import { metricAccess } from '../rights.ts'

type AskedTable = FigureExportRequest['reportParams']

/** The tools of tables that aren't made of daily metrics. */
const toolOf: Partial<Record<StatTableName, AnalyticsTool>> = {
  activeUsersTableModule: 'member',
  activeDevicesTableModule: 'member',
  taskCompletionTableModule: 'tasks2',
}

function toolsOf({ server }: Reader, params: AskedTable): AnalyticsTool[] {
  const fixedTool = toolOf[params.table]
  return fixedTool
    ? [fixedTool]
    : [...new Set(keysOf(params.table, params).map(key => requireMetric(server.db, key).tool))]
}

/** Returns the hotels of a table whose metrics the user may see now. By default, this is the hotel of the report. */
export function accessibleHotels(reader: Reader, params: AskedTable): number[] {
  const namedHotels = [...hotelsOf(params), ...(params.areaCompare?.quorlIDs ?? [])]
  const requestedIDs = namedHotels.length ? [...new Set(namedHotels.map(Number))] : [reader.quorlID]
  const access = metricAccess(reader, requestedIDs)
  const tools = toolsOf(reader, params)
  return requestedIDs.filter(ID => tools.every(tool => access.get(ID)?.has(tool)))
}

const dayAt = (time: number, { timezone }: Reader) => dayText(localTime(time, timezone).day)
export const todayText = (reader: Reader) => dayAt(unixNow(), reader)

function creationDate(reader: Reader, hotels: number[]): string {
  const { time } = reader.server.db.get<{ time: number }>(
    'SELECT min(createTime) AS time FROM quorls WHERE ID IN (SELECT value FROM json_each(?))',
    JSON.stringify(hotels),
  )!
  return dayAt(time, reader)
}

/**
 * Reduces a stored table to what the user may see now. An open period begins with the oldest of its hotels and ends
 * today.
 */
export function accessiblePart(reader: Reader, params: AskedTable): AskedTable {
  const hotels = accessibleHotels(reader, params)
  const isOpen = (ID: number | string) => hotels.includes(Number(ID))
  const limitArea = (area?: TableArea) => area && { ...area, quorlIDs: area.quorlIDs.filter(isOpen) }
  return {
    ...params,
    quorlIds: params.quorlIds.length ? params.quorlIds.filter(isOpen) : hotels,
    area: limitArea(params.area),
    areaCompare: limitArea(params.areaCompare),
    startDate: params.startDate || creationDate(reader, hotels),
    endDate: params.endDate || todayText(reader),
  }
}
