import type { FormulaName, Measure } from './formulas.ts'

/** Names of the tables. Scheduled reports refer to them. */
export const statTables = [
  'createDoneTableModule',
  'housekeepingTable_1',
  'housekeepingTable_2',
  'housekeepingTable_3',
  'inspectionTable_1',
  'inspectionTable_2',
  'housekeepingTable_new_1',
  'housekeepingTable_new_2',
  'housekeepingTable_new_3',
  'housekeepingTable_new_4',
  'housekeepingTable_new_5',
  'activity_table_1',
  'credits_table_1',
  'housekeepingOverviewTableModule',
  'housekeepingWorkTableModule',
  'activeUsersTableModule',
  'activeDevicesTableModule',
  'taskCompletionTableModule',
] as const
export type StatTableName = (typeof statTables)[number]

/** A table column: the metrics that it reads, and the formula that turns them into a number. */
export interface StatColumn extends Measure {
  /** Stored in schedules, so it must keep its meaning within a table. For a label it is 1000 plus the label's ID. */
  uniqueId: number
  keys: string[]
  /** Without a formula, the column shows the first value as it is. */
  formula?: FormulaName
  /** In English, or the name that a hotel gave to a label. */
  headerText: string
  /** Distinguishes columns of the same name, such as "Planned" and "Done". */
  group?: string
  /** Whether the range to compare with gets a value of its own, is part of the formula, or isn't used. */
  isComparable: 'separate' | 'combined' | false
  hideIfNoData?: boolean
}
