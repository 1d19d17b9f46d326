import type { Day } from '../../core/time/localTime.ts'

/** What a report is made from, and for whom. A run keeps it as it was: its schedule may change. */
export interface Order {
  quorlID: number
  createrID: number
  reportType: string
  /** As JSON. */
  meta: string
}

/** A report on its way, or one that has arrived. */
export interface RunRow extends Order {
  ID: number
  scheduleID: number
  /** On which it was due. */
  day: Day
  time: number
  state: 'due' | 'made' | 'done' | 'failed'
  fileTitle: string | null
  /** As JSON: the hotels that it tells of, and those that its creator may no longer see. */
  quorlIDs: string
  leftOut: string
  failure: string | null
  /** As JSON: the addresses for which it was given to the mails' outbox. */
  mailedTo: string
}
