import type { StatTableName } from '@api/analytics/columns.ts'
import type { TaskStatisticsAnswer } from '@api/analytics/entryCharts.ts'
import { keysOf, type TableFigures } from '@api/analytics/tableByName.ts'
import { figures } from '../openFigures.ts'
import { askActivity } from './askActivity.ts'
import { askCompletion } from './askCompletion.ts'
import { askFigures } from './askFigures.ts'
import { hotelsOf, type TableSettings } from '@api/analytics/tableSettings.ts'

export interface AskedTable extends TableFigures {
  /** In place of hotels. */
  tasks?: TaskStatisticsAnswer
  /** Of people. */
  names?: Record<string, string>
}

/** Tables that are not made of the figures of days. */
const others: Partial<Record<StatTableName, (settings: TableSettings) => Promise<AskedTable>>> = {
  activeUsersTableModule: settings => askActivity('getActiveUsers', settings, 0),
  activeDevicesTableModule: settings => askActivity('getActiveDevices', settings),
  taskCompletionTableModule: askCompletion,
}

export const isOfDays = (table: StatTableName) => !others[table]

/** Those of housekeeping, where the table has a column for each. */
export async function labelsOf(table: StatTableName, settings: TableSettings) {
  if (table !== 'credits_table_1') return undefined
  const [quorlID = ''] = hotelsOf(settings)
  const known = figures.hotel(quorlID)?.labels
  if (known) return known
  const { houseOfChart } = await import('../hotelHouse.ts')
  return (await houseOfChart({ quorlID })).getActiveAvailableLabels()
}

export async function askTable(table: StatTableName, settings: TableSettings, byPerson?: boolean): Promise<AskedTable> {
  const other = others[table]
  if (other) return other(settings)
  const labels = await labelsOf(table, settings)
  return { ...(await askFigures(keysOf(table, { ...settings, labels }), settings, byPerson)), labels }
}
