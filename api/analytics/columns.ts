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

/**
 * A column of an analytics table. Four properties decide what a cell shows, in this order:
 *
 * 1. `formula` calculates a number from the metrics in `keys`. Without one, the cell shows the first metric as it is.
 * 2. `forceTotal`: formulas that calculate daily averages use the total of the date range instead.
 * 3. `perQuorl`: the same formulas also divide by the number of hotels that the row sums up.
 * 4. `isComparable`, if the user compares two date ranges: "separate" shows a value for each of them, "combined"
 *    calculates one number from both, such as a change in percent, and false only shows the current range. Without a
 *    comparison, "combined" columns are hidden.
 *
 * Example: 600 cleanings by 4 hotels in 30 days, with the formula "avgOverDays":
 *
 * |                   | `forceTotal: false`   | `forceTotal: true` |
 * | ----------------- | --------------------- | ------------------ |
 * | `perQuorl: false` | 20 (per day)          | 600                |
 * | `perQuorl: true`  | 5 (per day and hotel) | 150 (per hotel)    |
 *
 * Average durations and percentages are the same in all four cases. `columnsOf()` sets `forceTotal` and `perQuorl` by
 * table and by what the user selected.
 */
export interface StatColumn extends Measure {
  /**
   * Identifies the column in stored schedules, so never give it another meaning within a table. For a label it is 1000
   * plus the label's ID.
   */
  uniqueId: number
  keys: string[]
  formula?: FormulaName
  /** Header of the column, in English. For labels, the name that the hotel gave them. */
  headerText: string
  /** Distinguishes columns of the same name, such as "Planned" and "Done". */
  group?: string
  isComparable: 'separate' | 'combined' | false
  hideIfNoData?: boolean
}
