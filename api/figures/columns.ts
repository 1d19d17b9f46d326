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
] as const
export type StatTableName = (typeof statTables)[number]

/** A column of figures: what it reads, and how that becomes a text. */
export interface StatColumn {
  /** Never changes its meaning within a table: schedules keep it. A label's is 1000 more than its ID. */
  uniqueId: number
  keys: string[]
  /** The name of a formula; the first value as it is without one. */
  formula?: string
  headerText: string
  subText?: string
  unitSuffix?: string
  /** Whether the range before stands beside it, or is part of its formula. */
  isComparable: 'separate' | 'combined' | false
  showTotal?: boolean
  /** Significant digits; whole numbers without them. */
  precision?: number
  /** The whole range's total in place of a day's average. */
  forceTotal?: boolean
  /** Left out where no row has a value. */
  hideIfNoData?: boolean
}
