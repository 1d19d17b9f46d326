import type { Id } from '../common.ts'
import type { AnalyticsTool } from './statistics.ts'

/** Several hotels whose metrics are added up. */
export interface TableCluster {
  name: string
  quorlIDs: Id[]
}

/** Settings of an analytics table. */
export interface TableSettings {
  selectedTool: AnalyticsTool
  /** "REPAIR", "GUEST", "TASKS" or a tool's `v2_tasks_type`. */
  type: string
  quorlIds: Id[]
  /** "DD.MM.YYYY", like all dates here. */
  startDate: string
  endDate: string
  startDateCompare?: string
  endDateCompare?: string
  /**
   * A cluster to show instead of `quorlIds`. If there is a second cluster to compare with, the table has one row for
   * each cluster.
   */
  area?: TableCluster
  areaCompare?: TableCluster
  /** Show the average per hotel of a cluster. */
  perQuorl?: boolean
  /** Show daily averages instead of totals, if the table supports both. */
  showAverage?: boolean
  /** Filters for tables about tasks. */
  filters?: { types?: string[]; repeated?: boolean | null; checklist?: boolean | null }
}

export const quorlIDsOf = ({ area, quorlIds }: TableSettings): Id[] => area?.quorlIDs ?? quorlIds

/** Type of the items that the rows stand for. */
export type RowKind = 'quorl' | 'person' | 'area' | 'task'

export function kindOfRows(table: string, { area, areaCompare }: TableSettings, byPerson?: boolean): RowKind {
  if (table === 'taskCompletionTableModule') return 'task'
  if (byPerson) return 'person'
  // These tables always have one row for each hotel, even if a schedule still names two clusters to compare.
  if (/^active(Users|Devices)/.test(table)) return 'quorl'
  return area && areaCompare ? 'area' : 'quorl'
}
