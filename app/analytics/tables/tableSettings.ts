import type { Id } from '@api/common.ts'
import type { AnalyticsTool } from '@api/figures/statistics.ts'

/** Hotels that are told as one. */
export interface TableArea {
  name: string
  quorlIDs: Id[]
}

/** What a table of figures is asked to show. */
export interface TableSettings {
  selectedTool: AnalyticsTool
  /** "REPAIR", "GUEST", "TASKS" or a tool's `v2_tasks_type`. */
  type: string
  quorlIds: Id[]
  /** "DD.MM.YYYY", as all days here. */
  startDate: string
  endDate: string
  startDateCompare?: string
  endDateCompare?: string
  /** In place of `quorlIds`; with another one to compare, each is a single row. */
  area?: TableArea
  areaCompare?: TableArea
  /** What a cluster's hotels come to on average. */
  perQuorl?: boolean
  /** A day's average in place of totals, where a table can show either. */
  showAverage?: boolean
}
