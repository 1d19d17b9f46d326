import type { Answer, Flag, Id } from '../../common.ts'

/**
 * Types of data that a field of the reservation system can be imported as: a note, or labels on the room. Empty if not
 * decided yet.
 */
export const pmsTypes = ['qvNote', 'qvLabelField', ''] as const
export type PmsType = (typeof pmsTypes)[number]

/** Empty if a field or a value of the reservation system is imported. */
export type SyncStatus = '' | 'noImport'

/** A value of an imported field, with the label that stands for it. */
export interface PmsLabelLink {
  ID: Id
  /** Name of the value in the reservation system. */
  externalObjID: string
  customerID: Id
  syncStatus: SyncStatus
  /** ID of the label that stands for this value in the hotel. */
  objID: Id | null
}

export interface PmsFieldItem {
  ID: Id
  externalObjID: string
  objType: PmsType
  objID: Id | null
  syncStatus: SyncStatus
  meta?: { activateFilter?: Flag; textFilter?: string[] }
  labels: PmsLabelLink[]
}

/** GET api/pmsFieldItems */
export interface PmsFieldList extends Answer {
  pmsFields: PmsFieldItem[]
}

/** PUT api/pmsFieldItems. Missing fields stay unchanged. */
export interface PmsFieldChange {
  ID: Id
  pmsField: Partial<Omit<PmsFieldItem, 'labels'> | PmsLabelLink>
}

/** The invalid part of a row in the list of stays. If only the time is invalid, the stay is imported anyway. */
export type StayProblem = 'room' | 'dates' | 'time'

/** Result of importing the list of stays. The hotel file contains the path of this list. */
export interface StayListState {
  /** Unix seconds when a list was read last, even if it was rejected. null if there was none yet. */
  readTime: number | null
  /** Whether the list is recent enough to tell who is in the hotel. */
  isCurrent: boolean
  /**
   * Why the latest list was rejected. "headless": it names no columns for room, arrival and departure. "nobody": it has
   * no current guests, so it is probably the list of another day.
   */
  failure?: 'missing' | 'unreadable' | 'headless' | 'nobody'
  rows: { line: number; problem: StayProblem }[]
}

/** GET api/pmsCustomers: the systems from which a hotel gets its reservations. */
export interface PmsCustomerList extends Answer {
  customers: { ID: Id; name: string }[]
  stayList?: StayListState
}
