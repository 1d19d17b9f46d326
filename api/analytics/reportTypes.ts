import type { StatTableName } from './columns.ts'
import type { AnalyticsTool } from './statistics.ts'

/** The tables of analytics that can come by themselves, and what tells them apart within a tool. */
const names = {
  createDoneTableModule: 'created',
  taskCompletionTableModule: 'checklists',
  housekeepingTable_new_1: 'rooms',
  housekeepingTable_new_2: 'cleaning',
  housekeepingTable_new_3: 'cleaningTime',
  housekeepingTable_new_4: 'inspection',
  housekeepingTable_new_5: 'inspectionTime',
  activity_table_1: 'activity',
  credits_table_1: 'credits',
  activeUsersTableModule: 'users',
  activeDevicesTableModule: 'devices',
} as const satisfies Partial<Record<StatTableName, string>>
export type ReportedTable = keyof typeof names

export const isReported = (table: StatTableName): table is ReportedTable => table in names

/** By which schedules know it. The tool comes first, since its rights open it. */
export const figureReportType = (tool: AnalyticsTool, table: ReportedTable, isPaper: boolean) =>
  `${tool}-${names[table]}${isPaper ? 'PDF' : 'Export'}`
