import type { StatTableName } from '../../../api/analytics/columns.ts'
import type { FigureExportRequest } from '../../../api/analytics/export.ts'
import type { AnalyticsTool } from '../../../api/analytics/statistics.ts'
import { keysOf } from '../../../api/analytics/tableByName.ts'
import { hotelsOf, type TableArea } from '../../../api/analytics/tableSettings.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import type { Reader } from '../../entries/reports/report.ts'
import { dayText } from '../../operations/works/records.ts'
import { figureOf } from '../figures.ts'
import { openFigures } from '../rights.ts'

type AskedTable = FigureExportRequest['reportParams']

/** Of tables that are not made of the figures of days. */
const toolOf: Partial<Record<StatTableName, AnalyticsTool>> = {
  activeUsersTableModule: 'member',
  activeDevicesTableModule: 'member',
  taskCompletionTableModule: 'tasks2',
}

function toolsOf({ server }: Reader, asked: AskedTable): AnalyticsTool[] {
  const own = toolOf[asked.table]
  return own ? [own] : [...new Set(keysOf(asked.table, asked).map(key => figureOf(server.db, key).tool))]
}

/** Those of a table's hotels whose figures somebody may see now. One that names none is about the hotel that it is for. */
export function openHotelsOf(reader: Reader, asked: AskedTable): number[] {
  const chosen = [...hotelsOf(asked), ...(asked.areaCompare?.quorlIDs ?? [])]
  const named = chosen.length ? [...new Set(chosen.map(Number))] : [reader.quorlID]
  const open = openFigures(reader, named)
  const tools = toolsOf(reader, asked)
  return named.filter(ID => tools.every(tool => open.get(ID)?.has(tool)))
}

const dayAt = (time: number, { timezone }: Reader) => dayText(localTime(time, timezone).day)
export const todayFor = (reader: Reader) => dayAt(unixNow(), reader)

function beginOf(reader: Reader, hotels: number[]): string {
  const { time } = reader.server.db.get<{ time: number }>(
    'SELECT min(createTime) AS time FROM quorls WHERE ID IN (SELECT value FROM json_each(?))',
    JSON.stringify(hotels),
  )!
  return dayAt(time, reader)
}

/**
 * A table that was chosen long ago, as somebody may see it now. Where its days are open, it begins with the oldest of its
 * hotels, and ends today.
 */
export function openPart(reader: Reader, asked: AskedTable): AskedTable {
  const hotels = openHotelsOf(reader, asked)
  const isOpen = (ID: number | string) => hotels.includes(Number(ID))
  const openIn = (area?: TableArea) => area && { ...area, quorlIDs: area.quorlIDs.filter(isOpen) }
  return {
    ...asked,
    quorlIds: asked.quorlIds.length ? asked.quorlIds.filter(isOpen) : hotels,
    area: openIn(asked.area),
    areaCompare: openIn(asked.areaCompare),
    startDate: asked.startDate || beginOf(reader, hotels),
    endDate: asked.endDate || todayFor(reader),
  }
}
