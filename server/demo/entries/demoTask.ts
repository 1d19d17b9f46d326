import type { RepeatRule } from '../../../api/time/repeats.ts'
import type { TaskPriority } from '../../../api/tasks/tasks.ts'
import type { FinishType } from '../../../api/tasks/taskStates.ts'
import type { checklists } from './checklists.ts'
import type { DemoComment } from './comments.ts'
import type { DepartmentKey } from '../../core/org/departmentRights.ts'

export interface DemoTask {
  /** 0 is the English hotel, 1 the German one, 2 the head office. */
  house: number
  /** By default "TASK". */
  type?: string
  title: string
  text?: string
  /** A first name, as everywhere in the demo. */
  by: string
  /** First names of people, and groups by their duty. */
  to: (string | DepartmentKey)[]
  observers?: string[]
  hoursAgo: number
  /** Days from today, and the hour. */
  due?: [days: number, hour: number]
  repeat?: Partial<RepeatRule>
  /** Results of the past occurrences, in turn. */
  results?: string[]
  /** Every fourth past occurrence was not done. */
  isForgotten?: boolean
  place?: string
  category?: string
  priority?: TaskPriority
  finishType?: FinishType
  /**
   * What the author requires: that it is accepted, approved, or done with a result. `private`: only the author reads
   * the result.
   */
  asks?: ('acception' | 'evaluation' | 'result' | 'private')[]
  checklist?: keyof typeof checklists
  /** The states of the items that were already answered, some with a text. */
  answers?: { by: string; hoursAgo: number; states: (string | [state: string, response: string])[] }
  steps?: { by: string; action: string; hoursAgo: number; result?: string; fields?: Record<string, string> }[]
  parked?: [state: string, reason: string]
  files?: string[]
  fields?: Record<string, string>
  /** Notes of those who have memorized it, by first name. */
  notes?: Record<string, string>
  comments?: DemoComment[]
}

/** Returns a task that was completed some days ago. */
export const past = (
  daysAgo: number,
  {
    doer,
    result,
    after = 3,
    ...task
  }: Omit<DemoTask, 'to' | 'hoursAgo' | 'steps'> & {
    doer: string
    result?: string
    /** Hours until it was completed. */
    after?: number
  },
): DemoTask => ({
  ...task,
  to: [doer],
  hoursAgo: daysAgo * 24,
  steps: [{ by: doer, action: 'do', hoursAgo: daysAgo * 24 - after, result: result && `<p>${result}</p>` }],
})
