import type { Id } from './common.ts'

/** An input field that the server describes. */
export interface GenericField {
  /** The field's key in the answer. */
  name: string
  type: 'string' | 'text' | 'bool' | 'number' | 'time' | 'select' | 'radio' | 'user_group' | 'tree' | 'post' | 'hidden'
  label?: string
  value?: unknown
  /** Taken when there is no value at the start. */
  defaultValue?: unknown
  /** May stay empty. */
  optional?: boolean
  meta?: GenericFieldMeta
}

/** Settings by type of field. */
export interface GenericFieldMeta {
  quorlID?: Id
  simpleTextField?: boolean
  timezone?: string
  hideTime?: boolean
  hideDate?: boolean
  min?: number
  max?: number
  step?: number
  hideSlider?: boolean
  options?: { value: string; label: string }[]
  verticalOrient?: boolean
  selectUsers?: boolean
  selectGroups?: boolean
  inactiveUsers?: boolean
  restrictUsers?: Id[]
  restrictGroups?: Id[]
  maxSelect?: number
  headline?: string
  /** The key of a tool's tree. */
  key?: string
  freetext?: boolean | 'true'
  /** The kind of entry to create. */
  type?: string
  [setting: string]: unknown
}
