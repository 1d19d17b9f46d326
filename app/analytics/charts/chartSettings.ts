import type { Id } from '@api/common.ts'

/** The charts that ask the hotel for what they show. */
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

/** What a chart is asked to show. Each reads what concerns it; what is off is left out. */
export interface StatModuleAttributes {
  /** "repair", "guest", "tasks" or the key of a hotel's own tool. */
  tmType?: string
  /** "location", "type" or the key of a tool's tree; "work" or "workUnit" for rooms. */
  type?: string
  /** The running hotel without it. */
  quorlId?: Id
  quorlIdCompare?: Id
  quorlIds?: Id[]
  /** "DD.MM.YYYY", as all days here. From the beginning, and up to now, without them. */
  startDate?: string
  endDate?: string
  startDateCompare?: string
  endDateCompare?: string
  includeDone?: boolean
  showLabels?: boolean
  maxEntries?: number
  diagramType?: 'bar' | 'pie' | 'doughnut'
  mode?: 'created' | 'done'
  /** Some of the days only show what came before. */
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
  /** Among other things only the first of several charts shows. */
  isBrief?: boolean
}
