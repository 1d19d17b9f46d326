import type { Id } from './common.ts'

/** A form field that the server describes. */
export interface GenericField {
  /** Key under which the form returns the value. */
  name: string
  type: 'string' | 'text' | 'bool' | 'number' | 'time' | 'select' | 'radio' | 'user_group' | 'tree' | 'post' | 'hidden'
  label?: string
  value?: unknown
  /** Used if `value` isn't set. */
  defaultValue?: unknown
  optional?: boolean
  meta?: GenericFieldMeta
}

/** Settings of a field. Its type decides which of them apply. */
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
  /** Key of the tree from which the user selects. */
  key?: string
  freetext?: boolean | 'true'
  /** Type of the entry to create. */
  type?: string
  [setting: string]: unknown
}
