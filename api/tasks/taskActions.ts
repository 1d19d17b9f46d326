import type { Id } from '../common.ts'
import type { GenericField } from '../fields.ts'

export type TaskActionName =
  | 'remind'
  | 'finish'
  | 'accept'
  | 'regress'
  | 'cancel'
  | 'process'
  | 'reopen'
  | 'do'
  | 'dispatch'
  | 'dispatchWithChanges'

/** An action that a user can take on a task, such as accepting it. */
export interface TaskAction {
  /** A `TaskActionName` from the server, or a name that the app uses for display. */
  action: string
  needsResult?: boolean
  additionalFields?: GenericField[]
  /** Key of the list in `TaskActions.elements`: a user ID or "global". Set by the app. */
  userID?: Id
}

export interface TaskActions {
  /** Number of lists in `elements`. */
  length: number
  elements: Record<string, TaskAction[]>
}

/** What the user entered into an additional field of an action. */
export interface ActionFieldValue {
  name: string
  meta?: unknown
  value: unknown
}

/** A box with buttons and values that a custom tool shows in its entries. */
export interface ActionBox {
  /** HTML. */
  headline: string
  label?: { text: string; class?: string }
  show?: boolean
  buttons?: ActionBoxButton[]
  user?: Id
  time?: number
  values?: ActionBoxValue[]
}

export interface ActionBoxButton {
  label: string
  /** Name of one of the task's actions, or the action itself. */
  action?: string | TaskAction
  options?: { label: string; action: string | TaskAction }[]
}

export interface ActionBoxValue {
  label?: string
  type: 'bool' | 'string' | 'text' | 'time' | 'user_group' | 'number' | 'tree' | 'select' | 'tmEvent' | 'handover'
  value: unknown
  /** Key of the tree that the value is from, for the type "tree". */
  key?: string
}
