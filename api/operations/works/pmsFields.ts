import type { Answer, Flag, Id } from '../../common.ts'

/** What a field of a reservation system becomes: a note or labels on the room, or nobody has said yet. */
export const pmsTypes = ['qvNote', 'qvLabelField', ''] as const
export type PmsType = (typeof pmsTypes)[number]

/** The empty text for what is imported. */
export type SyncStatus = '' | 'noImport'

/** One value of a field. */
export interface PmsLabelLink {
  ID: Id
  /** As the reservation system names it. */
  externalObjID: string
  customerID: Id
  syncStatus: SyncStatus
  /** The label that it stands for. */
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

/** PUT api/pmsFieldItems: what is left out stays as it is. */
export interface PmsFieldChange {
  ID: Id
  pmsField: Partial<Omit<PmsFieldItem, 'labels'> | PmsLabelLink>
}

/** What can be wrong in a row of a list of stays. One whose time can't be read counts all the same. */
export type StayProblem = 'room' | 'dates' | 'time'

/** What came of the list of stays that a hotel's file names. */
export interface StayListState {
  /** When one was taken last, in Unix seconds. */
  readTime: number | null
  /** It still tells who is in the hotel. */
  isCurrent: boolean
  /** Why the newest one was not taken. */
  failure?: 'missing' | 'unreadable' | 'headless' | 'nobody'
  rows: { line: number; problem: StayProblem }[]
}

/** GET api/pmsCustomers: where a quorl hears of its guests. */
export interface PmsCustomerList extends Answer {
  customers: { ID: Id; name: string }[]
  stayList?: StayListState
}
