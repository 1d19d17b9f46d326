/*
 * Describes which tools have tables that can be reported, and under which names. Built-in tools
 * come from a fixed list, while a tool of a hotel's own is converted from its record into the same
 * shape. Names are functions of the texts, so one description serves every language.
 */
import type { TmToolRecord } from '../../../api/house/directory.ts'
import type { ReportedTable } from '../../../api/analytics/reportTypes.ts'
import type { AnalyticsTool } from '../../../api/analytics/statistics.ts'
import { inWordsOf } from '../../../api/texts/givenNames.ts'
import type { Texts } from '../../core/texts.ts'
import { houseTool } from './houseTool.ts'

/**
 * Translates all the names on each call and then picks one. A table without an entry here would
 * have no name.
 */
export const tableName = (table: ReportedTable, { t }: Texts) =>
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

/** Something whose tables can come by themselves. */
export interface ReportedTool {
  /**
   * Built-in tools also find their name by this key, and a hotel's own tool uses it as its group.
   */
  key: AnalyticsTool
  /** Of its entries, in the names of figures. */
  type: string
  name(texts: Texts): string
  /** What its reports stand with. */
  group: string
  tables: ReportedTable[]
}

/**
 * The names are added at the end, from the key. The cast and the "!" silence the type checker, so
 * a key that houseTool can't name would only show when the name is used.
 */
export const houseTools: ReportedTool[] = [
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
].map(tool => ({ ...tool, name: texts => houseTool(tool.key, texts)! }) as ReportedTool)

/** What a hotel has for itself. */
export const ownTool = ({ key, v2_tasks_type: type, name }: TmToolRecord): ReportedTool => ({
  key,
  type,
  group: key,
  tables: ['createDoneTableModule'],
  // Starts from the name in the record, as there is no built-in one to look up by key.
  name: texts => inWordsOf(texts, name),
})
