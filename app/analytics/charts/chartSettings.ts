import type { Id } from '@api/common.ts'

/** Charts that load their data from the server. */
export type ChartModule =
  | 'typeCountStatisticModule'
  | 'priorityCountStatisticModule'
  | 'createHoursStatisticModule'
  | 'doneTimeStatisticModule'
  | 'tmStatesStatisticModule'
  | 'createDoneStatisticModule'
  | 'housekeepingWorkStatisticModule'
  | 'housekeepingWorkTimeStatisticModule'
  | 'housekeepingAccuracyRateStatisticModule'
  | 'housekeepingCleanedInspectedStatisticModule'

/** Settings of a chart. Each chart reads only those that apply to it. Flags that are off are left out. */
export interface StatModuleAttributes {
  /** "repair", "guest", "tasks" or the key of a hotel's own tool. */
  tmType?: string
  /** "location", "type" or the key of a tool's tree; "work" or "workUnit" for rooms. */
  type?: string
  /** Defaults to the current hotel. */
  quorlId?: Id
  quorlIdCompare?: Id
  quorlIds?: Id[]
  /** "DD.MM.YYYY". By default, the chart covers everything until now. */
  startDate?: string
  endDate?: string
  startDateCompare?: string
  endDateCompare?: string
  includeDone?: boolean
  showLabels?: boolean
  maxEntries?: number
  diagramType?: 'bar' | 'pie' | 'doughnut'
  mode?: 'created' | 'done'
  /** Whether to hide the total, because the chart also shows earlier days for context. */
  hideTotal?: boolean
  groupBy?: 'day' | 'week' | 'month' | 'year' | 'auto'
  sumDiagType?: 'bar'
  hideTable?: boolean
  hideOverview?: boolean
  showTable?: boolean
  hideTimeTable?: boolean
  hideDone?: boolean
  hideInDispatch?: boolean
  routineType?: 'housekeeping' | 'inspection'
  splitOccupiedVacant?: boolean
  splitDirtyPickup?: boolean
  /** Show only the first part of the chart, since other charts are beside it. */
  isBrief?: boolean
}
