import type { TmToolRecord } from '../../../api/org/directory.ts'
import type { ScheduledTable } from '../../../api/analytics/reportTypes.ts'
import type { AnalyticsTool } from '../../../api/analytics/statistics.ts'
import { translateDefaultNames } from '../../../api/texts/defaultNames.ts'
import type { Texts } from '../../core/texts.ts'
import { builtInName } from './builtInName.ts'

export const tableName = (table: ScheduledTable, { t }: Texts) =>
  ({
    createDoneTableModule: t('Created and done', 'statistic'),
    taskCompletionTableModule: t('Checklists', 'statistic'),
    housekeepingTable_new_1: t('Rooms', 'statistic'),
    housekeepingTable_new_2: t('Cleaning', 'statistic'),
    housekeepingTable_new_3: t('Cleaning time', 'statistic'),
    housekeepingTable_new_4: t('Inspection', 'statistic'),
    housekeepingTable_new_5: t('Inspection time', 'statistic'),
    activity_table_1: t('Activity', 'statistic'),
    credits_table_1: t('Credits', 'statistic'),
    activeUsersTableModule: t('Users', 'statistics'),
    activeDevicesTableModule: t('Devices', 'statistic'),
  })[table]

/** A module or custom tool whose tables can be scheduled. */
export interface SchedulableTool {
  key: AnalyticsTool
  /** The type of the tool's entries, as in the keys of metrics. */
  type: string
  name(texts: Texts): string
  /** The group in which its reports are listed. */
  group: string
  tables: ScheduledTable[]
}

export const builtInTools: SchedulableTool[] = [
  { key: 'tasks2', type: 'TASKS', group: 'task', tables: ['createDoneTableModule', 'taskCompletionTableModule'] },
  { key: 'repairTool', type: 'REPAIR', group: 'engineering', tables: ['createDoneTableModule'] },
  { key: 'guestRequest', type: 'GUEST', group: 'guest', tables: ['createDoneTableModule'] },
  {
    key: 'housekeeping',
    type: '',
    group: 'housekeeping',
    tables: [
      'housekeepingTable_new_1',
      'housekeepingTable_new_2',
      'housekeepingTable_new_3',
      'housekeepingTable_new_4',
      'housekeepingTable_new_5',
      'activity_table_1',
      'credits_table_1',
    ],
  },
  { key: 'member', type: '', group: 'analytics', tables: ['activeUsersTableModule', 'activeDevicesTableModule'] },
].map(tool => ({ ...tool, name: texts => builtInName(tool.key, texts)! }) as SchedulableTool)

/** Describes a tool that a hotel has defined itself, so that its metrics can be scheduled as a report. */
export const customTool = ({ key, v2_tasks_type: type, name }: TmToolRecord): SchedulableTool => ({
  key,
  type,
  group: key,
  tables: ['createDoneTableModule'],
  name: texts => translateDefaultNames(texts, name),
})
