import type { Answer, Id } from '../common.ts'
import type { GenericField } from '../fields.ts'

/** A field with a `name` is a `GenericField`. Any other one is a rich text field. */
export type ApiField = GenericField | { field: string; type?: 'text'; label?: string; optional?: boolean }

/** An action that a partner system offers for a handover. */
export interface ApiAction {
  action: string
  label: string
  actionType: 'success' | 'error' | 'primary' | 'warning' | 'info' | 'default'
  fields?: ApiField[]
}

/** An action that was sent to a partner system, with its result. */
export interface ApiActionResult {
  label: string
  /** Set if the action was successful. */
  actionType?: 'success'
  job: { ID: Id; status: JobStatus }
  createrID: Id
  createTime: number
  /** Details of the result, as HTML. */
  fields: string[]
}

export type JobStatus = 'pending' | 'failed' | 'done'

/** POST api/doAction */
export interface DoActionRequest {
  itemType: 'handover'
  itemID: Id
  actionType: string
  /** Values by field key. An empty array if the action has no fields. */
  fields: Record<string, unknown> | []
  /** ID of the latest job that the user has seen. Rejected if there is a newer one. */
  lastJobID?: Id
}
export interface DoActionAnswer extends Answer {
  jobID?: Id
}

/** POST api/runJob */
export interface RunJobAnswer extends Answer {
  status?: JobStatus
}
