import type { Id } from '../common.ts'
import type { AnalyticsTool } from './statistics.ts'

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
  /** For tasks alone. */
  filters?: { types?: string[]; repeated?: boolean | null; checklist?: boolean | null }
}

export const hotelsOf = ({ area, quorlIds }: TableSettings): Id[] => area?.quorlIDs ?? quorlIds

/** Whose figures rows hold. */
export type RowKind = 'quorl' | 'person' | 'area' | 'task'

export function kindOfRows(table: string, { area, areaCompare }: TableSettings, byPerson?: boolean): RowKind {
  if (table === 'taskCompletionTableModule') return 'task'
  if (byPerson) return 'person'
  // Who works here is told of each hotel, though schedules may still name two that were compared.
  if (/^active(Users|Devices)/.test(table)) return 'quorl'
  return area && areaCompare ? 'area' : 'quorl'
}
