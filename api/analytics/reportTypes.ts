import type { StatTableName } from './columns.ts'
import type { AnalyticsTool } from './statistics.ts'

/** The tables that can be sent as scheduled reports, with the names that distinguish them within a tool. */
const reportNames = {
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
export type ScheduledTable = keyof typeof reportNames

export const canBeScheduled = (table: StatTableName): table is ScheduledTable => table in reportNames

/**
 * Returns the report type under which a table is scheduled. It begins with the tool, since the tool's rights control
 * access to the report.
 */
export const tableReportType = (tool: AnalyticsTool, table: ScheduledTable, isPdf: boolean) =>
  `${tool}-${reportNames[table]}${isPdf ? 'PDF' : 'Export'}`
