import type { Answer, Id } from '../common.ts'

/** POST analytics/getActiveUsers and analytics/getActiveDevices */
export interface ActivityQuery {
  quorls: Id[]
  /** Unix seconds: 30 and 7 days ago; for people with 0 in front. */
  minTime: number[]
}

/** How many people a hotel has, or devices that they use; and how many were signed in at all, and lately. */
export interface ActivityRow {
  quorlID: Id
  overall: number
  active: number
  last30: number
  last7: number
}

export interface ActivityAnswer extends Answer {
  result: ActivityRow[]
  /** Of all these hotels together: who belongs to several counts once. */
  all: Omit<ActivityRow, 'quorlID'>
}
