import type { RepeatRule } from '../../../api/time/repeats.ts'
import type { TaskPriority } from '../../../api/tasks/tasks.ts'
import type { FinishType } from '../../../api/tasks/taskStates.ts'
import type { checklists } from './checklists.ts'
import type { DemoComment } from './comments.ts'
import type { Duty } from '../../core/house/duties.ts'

export interface DemoTask {
  /** 0 is the English hotel, 1 the German one, 2 the head office. */
  house: number
  /** "TASK" when absent. */
  type?: string
  title: string
  text?: string
  /** A first name, as everywhere in the demo. */
  by: string
  /** First names of people, and groups by their duty. */
  to: (string | Duty)[]
  observers?: string[]
  hoursAgo: number
  /** Days from today, and the hour. */
  due?: [days: number, hour: number]
  repeat?: Partial<RepeatRule>
  /** What was said on the days of a series that are over, in turn. */
  results?: string[]
  /** Every fourth day of the series was left undone. */
  isForgotten?: boolean
  place?: string
  category?: string
  priority?: TaskPriority
  finishType?: FinishType
  /** What the creator asks for: to accept, to confirm, a result; or that only she reads it. */
  asks?: ('acception' | 'evaluation' | 'result' | 'private')[]
  checklist?: keyof typeof checklists
  /** The items that are answered already: how, and for some with which words. */
  answers?: { by: string; hoursAgo: number; states: (string | [state: string, response: string])[] }
  steps?: { by: string; action: string; hoursAgo: number; result?: string; fields?: Record<string, string> }[]
  parked?: [state: string, reason: string]
  files?: string[]
  fields?: Record<string, string>
  /** Who memorized it, with her note. */
  notes?: Record<string, string>
  comments?: DemoComment[]
}

/** What was done days ago, within a few hours. */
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
    /** Hours. */
    after?: number
  },
): DemoTask => ({
  ...task,
  to: [doer],
  hoursAgo: daysAgo * 24,
  steps: [{ by: doer, action: 'do', hoursAgo: daysAgo * 24 - after, result: result && `<p>${result}</p>` }],
})
