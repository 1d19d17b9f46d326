import type { StatTableName } from '../../../api/figures/columns.ts'
import type { FigureExportRequest } from '../../../api/figures/export.ts'
import type { AnalyticsTool } from '../../../api/figures/statistics.ts'
import { keysOf } from '../../../api/figures/tableOfFigures.ts'
import { hotelsOf, type TableArea } from '../../../api/figures/tableSettings.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { Refusal } from '../../core/requests/refusal.ts'
import { localTime } from '../../core/time/localTime.ts'
import { unixNow } from '../../core/time/time.ts'
import type { Reader } from '../../entries/reports/report.ts'
import { dayText } from '../../operations/records.ts'
import { figureOf } from '../figures.ts'
import { openFigures } from '../rights.ts'

export type AskedTable = FigureExportRequest['reportParams']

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

/** An open bound is the day on which the oldest of the hotels began, or the present one. */
function daysOf({ server: { db }, quorlID }: Reader, { startDate, endDate }: AskedTable, hotels: number[]) {
  const dayAt = (time: number) => dayText(localTime(time, timezoneOfQuorl(db, quorlID)).day)
  const begin = () =>
    db.get<{ time: number }>(
      'SELECT min(createTime) AS time FROM quorls WHERE ID IN (SELECT value FROM json_each(?))',
      JSON.stringify(hotels),
    )!.time
  return { startDate: startDate || dayAt(begin()), endDate: endDate || dayAt(unixNow()) }
}

/**
 * What somebody may see of a table now, and how many of its hotels that leaves out. Those of a table that comes by
 * itself were chosen long ago.
 */
export function openPart(reader: Reader, asked: AskedTable) {
  const { area, areaCompare } = asked
  const named = [...new Set([...hotelsOf(asked), ...(areaCompare?.quorlIDs ?? [])].map(Number))]
  const open = openFigures(reader, named)
  const tools = toolsOf(reader, asked)
  const hotels = named.filter(ID => tools.every(tool => open.get(ID)?.has(tool)))
  if (!hotels.length) {
    throw new Refusal(403, reader.texts.t('The figures of these hotels are not open to you.', 'statistic'))
  }
  const isOpen = (ID: number | string) => hotels.includes(Number(ID))
  const openIn = (one?: TableArea) => one && { ...one, quorlIDs: one.quorlIDs.filter(isOpen) }
  return {
    asked: {
      ...asked,
      ...daysOf(reader, asked, hotels),
      quorlIds: asked.quorlIds.filter(isOpen),
      area: openIn(area),
      areaCompare: openIn(areaCompare),
    },
    hotels,
    leftOut: named.length - hotels.length,
  }
}
