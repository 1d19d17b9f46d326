import type { WorkStatus } from '../operations/works/steps.ts'

/**
 * POST housekeeping/work/statistics: number of works with this status. If the hotel assigns works, unfinished ones
 * without an assignee only count as "unassigned".
 */
export interface WorkCounts {
  workStatus: WorkStatus
  vacant: number
  occupied: number
}

type State = 'dirty' | 'pickup' | 'clean' | 'inspected'

/** POST housekeeping/workUnit/statistics: number of rooms in each state. Missing means 0. */
export interface RoomCounts extends Partial<
  Record<`${'occupied' | 'vacant'}_statusCount_${State}` | 'outOfService' | 'outOfOrder', number>
> {
  overallCount: number
}

/** POST housekeeping/workTimeStatistics */
export interface WorkDuration {
  /** Time bucket, as named by `timeBucketOf`. */
  statusDate: string
  /** Duration in seconds. */
  diff: number
}
