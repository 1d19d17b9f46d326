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

/** One action that a person is offered. */
export interface TaskAction {
  /** A server's `TaskActionName`, or what the app makes of it for display. */
  action: string
  needsResult?: boolean
  additionalFields?: GenericField[]
  /** The list that the action stands in: a user id or "global". Set by the app. */
  userID?: Id
}

export interface TaskActions {
  /** How many lists there are. */
  length: number
  elements: Record<string, TaskAction[]>
}

/** One filled additional field. */
export interface ActionFieldValue {
  name: string
  meta?: unknown
  value: unknown
}

/** A box with buttons and values that a tool shows on its entries. */
export interface ActionBox {
  /** Markup. */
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
  /** The name of one of the entry's actions, or the action itself. */
  action?: string | TaskAction
  options?: { label: string; action: string | TaskAction }[]
}

export interface ActionBoxValue {
  label?: string
  type: 'bool' | 'string' | 'text' | 'time' | 'user_group' | 'number' | 'tree' | 'select' | 'tmEvent' | 'handover'
  value: unknown
}
