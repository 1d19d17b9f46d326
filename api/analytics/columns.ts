import type { FormulaName, Measure } from './formulas.ts'

/** Lists of columns, by the names under which reports know them. */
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

/** A column of figures: what it reads, and how that becomes a number. */
export interface StatColumn extends Measure {
  /** Never changes its meaning within a table: schedules keep it. A label's is 1000 more than its ID. */
  uniqueId: number
  keys: string[]
  /** The first value as it is without one. */
  formula?: FormulaName
  /** What it is called in English, or the name that a hotel gave it. */
  headerText: string
  /** What several columns of the same name belong to. */
  group?: string
  /** Whether the range before stands beside it, or is part of its formula. */
  isComparable: 'separate' | 'combined' | false
  /** Left out where no row has a value. */
  hideIfNoData?: boolean
}
