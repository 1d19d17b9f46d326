import type { RepeatRule } from '../../../api/time/repeats.ts'
import type { TaskPriority } from '../../../api/tasks/tasks.ts'
import type { FinishType } from '../../../api/tasks/taskStates.ts'
import type { checklists } from './checklists.ts'
import type { DemoComment } from './comments.ts'
import type { DepartmentKey } from '../../core/org/departmentRights.ts'

export interface DemoTask {
  /** The hotel of the entry: 0 is the English hotel, 1 the German one, 2 the head office. */
  house: number
  /** Type of the entry. The default is "TASK". */
  type?: string
  title: string
  text?: string
  /** The author's first name. The demo data refers to all users by their first name. */
  by: string
  /** The recipients: first names of users, and groups by their duty. */
  to: (string | DepartmentKey)[]
  observers?: string[]
  hoursAgo: number
  /** The deadline: days from today, and the hour. */
  due?: [days: number, hour: number]
  repeat?: Partial<RepeatRule>
  /** Results of the past occurrences, which are used in turn. */
  results?: string[]
  /** Whether every fourth past occurrence was not done. */
  isForgotten?: boolean
  place?: string
  category?: string
  priority?: TaskPriority
  finishType?: FinishType
  /**
   * What the author requires: that recipients accept the task, that its result is approved, or that it is described.
   * With "private", only the author can read the description.
   */
  asks?: ('acception' | 'evaluation' | 'result' | 'private')[]
  checklist?: keyof typeof checklists
  /** The states of the items that were already answered, some with a text. */
  answers?: { by: string; hoursAgo: number; states: (string | [state: string, response: string])[] }
  steps?: { by: string; action: string; hoursAgo: number; result?: string; fields?: Record<string, string> }[]
  parked?: [state: string, reason: string]
  files?: string[]
  fields?: Record<string, string>
  /** Notes of the users who have memorized the entry, by first name. */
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
    /** Hours from the creation of the task until it was completed. */
    after?: number
  },
): DemoTask => ({
  ...task,
  to: [doer],
  hoursAgo: daysAgo * 24,
  steps: [{ by: doer, action: 'do', hoursAgo: daysAgo * 24 - after, result: result && `<p>${result}</p>` }],
})
