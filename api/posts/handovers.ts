import type { Answer, Id } from '../common.ts'
import type { GenericField } from '../fields.ts'

/** A field with a `name` is drawn as any form draws it; any other is a text with markup. */
export type ApiField = GenericField | { field: string; type?: 'text'; label?: string; optional?: boolean }

/** What a partner system offers to do with a handover. */
export interface ApiAction {
  action: string
  label: string
  actionType: 'success' | 'error' | 'primary' | 'warning' | 'info' | 'default'
  fields?: ApiField[]
}

/** What a partner was asked to do, and what came of it. */
export interface ApiActionResult {
  label: string
  /** "success" once it has worked. */
  actionType?: 'success'
  job: { ID: Id; status: JobStatus }
  createrID: Id
  createTime: number
  /** Markup. */
  fields: string[]
}

export type JobStatus = 'pending' | 'failed' | 'done'

/** POST api/doAction */
export interface DoActionRequest {
  itemType: 'handover'
  itemID: Id
  actionType: string
  /** By the key of each field; an empty list for an action without any. */
  fields: Record<string, unknown> | []
  /** The newest job that she knew of: what somebody else has had done since refuses it. */
  lastJobID?: Id
}
export interface DoActionAnswer extends Answer {
  jobID?: Id
}

/** POST api/runJob */
export interface RunJobAnswer extends Answer {
  status?: JobStatus
}
