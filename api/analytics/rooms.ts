import type { WorkStatus } from '../operations/works/steps.ts'

/** POST housekeeping/work/statistics: works in one state. What nobody has is in none but "unassigned". */
export interface WorkCounts {
  workStatus: WorkStatus
  vacant: number
  occupied: number
}

type State = 'dirty' | 'pickup' | 'clean' | 'inspected'

/** POST housekeeping/workUnit/statistics: how many rooms are in each state. None where it is missing. */
export interface RoomCounts extends Partial<
  Record<`${'occupied' | 'vacant'}_statusCount_${State}` | 'outOfService' | 'outOfOrder', number>
> {
  overallCount: number
}

/** POST housekeeping/workTimeStatistics */
export interface WorkDuration {
  /** A day, week, month or year as `stretchOf` names it. */
  statusDate: string
  /** Seconds. */
  diff: number
}
