import type { Day } from '../../core/time/localTime.ts'

/** Content and creator of a report. Each run has a copy, since its schedule may change. */
export interface Order {
  quorlID: number
  createrID: number
  reportType: string
  /** JSON. */
  meta: string
}

/** One run of a scheduled report. */
export interface RunRow extends Order {
  ID: number
  scheduleID: number
  /** The day on which the run was due. */
  day: Day
  time: number
  state: 'due' | 'made' | 'done' | 'failed'
  fileTitle: string | null
  /** JSON arrays: the hotels that the report covers, and those that its creator may no longer see. */
  quorlIDs: string
  leftOut: string
  failure: string | null
  /** JSON array: the addresses whose emails are in the outbox or sent. */
  mailedTo: string
}
