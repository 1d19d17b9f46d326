import type { RoomStates } from '../../roomStates.ts'
import type { QuestAsset } from '../../tasks/checklists.ts'
import type { Id } from '../../common.ts'

/** Rooms are cleaned and machines maintained by the same code. In requests, the field is called `basicSettingsType`. */
export type Flavour = 'housekeeping' | 'ppm'

/** Why a room needs work: a guest arrives, stays or leaves, or it is a common area. */
export type Condition = 'checkin' | 'stay' | 'checkout' | 'commonArea'

/** A room, common area or asset where work is done. */
export interface WorkUnit extends RoomStates {
  ID: Id
  /** ID of the room location or asset that it represents. */
  objID: Id
  type: 'location' | 'asset'
  /** Empty if the room has the same name as its location. */
  name: string
  roomType: 'room' | 'commonArea'
  /** 0 if the room belongs to no section. */
  sectionID: Id
  activationStatus: 'activated' | 'deactivated'
  /** Location of the asset. Only set for maintenance. */
  locationID?: Id
  /** Number of open repairs. Only set in the overview. */
  openRepairs?: number
  /** Arrival of the next guest on that day, in minutes after midnight. */
  eta?: number
  /** The machine to maintain. Only set in the details of a work. */
  asset?: QuestAsset
}

export interface WorkSection {
  ID: Id
  name: string
}

/** A reservation, reduced to the data that housekeeping needs. */
export interface Reservation {
  ID: Id
  /** "DD.MM.YYYY" */
  arrival: string
  departure: string
  adults: number
  children: number
  babies: number
}

/** Notes about a room and its guests from the reservation system. */
export interface UnitNotes {
  custom: { text?: string; guestNotes?: string }
  notes: string[]
}
