import type { Answer, Id } from '../common.ts'

/** POST analytics/getActiveUsers and analytics/getActiveDevices */
export interface ActivityQuery {
  quorls: Id[]
  /** Unix seconds: 30 and 7 days ago; for getActiveUsers preceded by 0. */
  minTime: number[]
}

/**
 * Number of a hotel's users or of their devices: all of them, the active ones, and those used in the last 30 and 7
 * days. Users are active if they have ever signed in, devices if they are signed in or were used in the last 30 days.
 */
export interface ActivityRow {
  quorlID: Id
  overall: number
  active: number
  last30: number
  last7: number
}

export interface ActivityAnswer extends Answer {
  result: ActivityRow[]
  /** Totals for all requested hotels. A user who belongs to several counts once. */
  all: Omit<ActivityRow, 'quorlID'>
}
